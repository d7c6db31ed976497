import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { useShown } from '@/lib/shown'

/**
 * Who has a keyboard goes on writing as soon as the conversation is on the screen; under a thumb it would cover what was
 * said.
 */
export function useWritingAtOnce(focus: () => unknown) {
  // The press that opens the talk ends first: it would take the focus back, or write here.
  const begin = useTimeoutFn(focus, 100, { immediate: false })
  watch(
    useShown(),
    (isShown) => {
      if (isShown && globalThis.matchMedia?.('(pointer: fine)').matches) begin.start()
    },
    { immediate: true },
  )
}
