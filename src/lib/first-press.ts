import { useEventListener } from '@vueuse/core'
import { whenIdle } from './when-idle'

/** At once, or when the network is back */
const whenOnline = (run: () => void) =>
  navigator.onLine ? run() : window.addEventListener('online', run, { once: true })

/**
 * Runs after the first press, once the page is idle and online: for loading what only a press can open. From then on it
 * also opens without a network.
 */
export const afterFirstPress = (run: () => void) =>
  useEventListener(['pointerdown', 'keydown'], () => whenIdle(() => whenOnline(run)), {
    once: true,
    passive: true,
  })
