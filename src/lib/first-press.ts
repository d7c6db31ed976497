import { useEventListener } from '@vueuse/core'
import { whenIdle } from './when-idle'

/** At once, or when the network is back */
const whenOnline = (run: () => void) =>
  navigator.onLine ? run() : window.addEventListener('online', run, { once: true })

/**
 * Calls `run` after the first tap or click, and once more after the first key, when the page is idle and online. For
 * loading what only a press can open, so that it can later be opened without a network, too.
 */
export const afterFirstPress = (run: () => void) =>
  useEventListener(['pointerdown', 'keydown'], () => whenIdle(() => whenOnline(run)), {
    once: true,
    passive: true,
  })
