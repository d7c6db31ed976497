import { useEventListener } from '@vueuse/core'
import { whenIdle } from './when-idle'

/** At once, or when the network is back */
const whenOnline = (run: () => void) =>
  navigator.onLine ? run() : window.addEventListener('online', run, { once: true })

/**
 * Calls `run` after the first tap or click, and once more after the first key press, when the page is idle and online.
 * For loading what isn't needed earlier, so that it is there later without a network, too.
 */
export const afterFirstPress = (run: () => void) =>
  useEventListener(['pointerdown', 'keydown'], () => whenIdle(() => whenOnline(run)), {
    once: true,
    passive: true,
  })
