import { ref } from 'vue'
import type { ExternalToast } from 'vue-sonner'

export type ToastOptions = ExternalToast

type Notice = (text: string, options?: ToastOptions) => void

/** Notices may be raised at any moment; the list that shows them is loaded with the first one. */
export interface ToastFacade {
  success: Notice
  error: Notice
  warning: Notice
  info: Notice
  message: Notice
  loading: Notice
  dismiss: (id?: string | number) => void
}

/** The root view shows the list of notices while this is true. */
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
  const { toast: notices } = await import('vue-sonner')
  let late: ReturnType<typeof setTimeout>
  await Promise.race([
    hostReady,
    new Promise((resolve) => {
      late = setTimeout(resolve, 2000)
    }),
  ]).finally(() => clearTimeout(late))
  const raise = (notices as unknown as Record<string, unknown>)[method]
  if (typeof raise !== 'function') return
  if (options) raise(text, { ...(options.action && { duration: TIME_TO_ACT_MS }), ...options })
  else raise(text)
}

export const toast = new Proxy({} as ToastFacade, {
  get: (_, method) => (text: unknown, options?: ToastOptions) => void show(String(method), text, options),
})
