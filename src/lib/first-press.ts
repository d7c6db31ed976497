import { useEventListener } from '@vueuse/core'
import { whenIdle } from './when-idle'

/** A piece of the program that doesn't arrive would have the page loaded anew. */
const whenOnline = (run: () => void) =>
  navigator.onLine ? run() : window.addEventListener('online', run, { once: true })

/** For what only a press can lead to: it comes after the first one, and from then on is there, also without network. */
export const afterFirstPress = (run: () => void) =>
  useEventListener(['pointerdown', 'keydown'], () => whenIdle(() => whenOnline(run)), {
    once: true,
    passive: true,
  })
