import { useEventListener } from '@vueuse/core'
import { whenIdle } from '@/lib/when-idle'

/** For what only a press can lead to: it comes after the first one, and from then on is there, also without network. */
export const afterFirstPress = (run: () => void) =>
  useEventListener(['pointerdown', 'keydown'], () => whenIdle(run), { once: true, passive: true })
