import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { useIsShown } from '@/lib/shown'

/**
 * Focuses the composer when the conversation comes on the screen; not on touch screens, where the keyboard would cover
 * the messages.
 */
export function useFocusOnShow(focus: () => unknown) {
  // Delayed, because the click or key press that opened the conversation would take the focus back or type here.
  const begin = useTimeoutFn(focus, 100, { immediate: false })
  watch(
    useIsShown(),
    (isShown) => {
      if (isShown && globalThis.matchMedia?.('(pointer: fine)').matches) begin.start()
    },
    { immediate: true },
  )
}
