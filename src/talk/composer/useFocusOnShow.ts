import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { useIsShown } from '@/lib/shown'

/**
 * Focuses the composer when the conversation comes on the screen; on touch screens, where the keyboard covers the
 * messages, only if the runner comes to write.
 */
export function useFocusOnShow(focus: () => unknown, comesToWrite = () => false) {
  // Delayed, because the click or key press that opened the conversation would take the focus back or type here.
  const begin = useTimeoutFn(focus, 100, { immediate: false })
  watch(
    useIsShown(),
    (isShown) => {
      if (isShown && (comesToWrite() || globalThis.matchMedia?.('(pointer: fine)').matches)) begin.start()
    },
    { immediate: true },
  )
}
