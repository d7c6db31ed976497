import { ref } from 'vue'
import type { ExternalToast } from 'vue-sonner'

export type ToastOptions = ExternalToast

type ShowToast = (text: string, options?: ToastOptions) => void

/** Can be called at any time, even before the component that shows toasts has loaded. */
export interface ToastFacade {
  success: ShowToast
  error: ShowToast
  warning: ShowToast
  info: ShowToast
  message: ShowToast
  loading: ShowToast
  dismiss: (id?: string | number) => void
}

/** Once this is true, the component that shows toasts is rendered. */
export const toastHostEnabled = ref(false)

let markReady!: () => void
const hostReady = new Promise<void>((resolve) => {
  markReady = resolve
})
export const markToastHostReady = () => markReady()

/** Long enough to read, decide and reach the button. */
const TIME_TO_ACT_MS = 10_000

async function show(method: string, text: unknown, options?: ToastOptions) {
  toastHostEnabled.value = true
  const { toast: sonner } = await import('vue-sonner')
  let late: ReturnType<typeof setTimeout>
  await Promise.race([
    hostReady,
    new Promise((resolve) => {
      late = setTimeout(resolve, 2000)
    }),
  ]).finally(() => clearTimeout(late))
  const raise = (sonner as unknown as Record<string, unknown>)[method]
  if (typeof raise !== 'function') return
  if (options) raise(text, { ...(options.action && { duration: TIME_TO_ACT_MS }), ...options })
  else raise(text)
}

export const toast = new Proxy({} as ToastFacade, {
  get: (_, method) => (text: unknown, options?: ToastOptions) => void show(String(method), text, options),
})
