import { computed, ref } from 'vue'
import type { SampleSpan } from '@/training/track'
import { isSameSpan } from './bar-spans'
import { useActivityFocus } from './useActivityFocus'

/** The index of the selected bar. Map and chart highlight the same part of the activity. */
export function useChosenBar(spans: () => readonly (SampleSpan | null)[]) {
  const { selectedSpan } = useActivityFocus()
  /** The index of the bar selected last. Needed for bars without samples, which `selectedSpan` can't name. */
  const chosen = ref(-1)
  return computed({
    get() {
      const index = spans().findIndex((span) => isSameSpan(span, selectedSpan.value))
      if (index >= 0) return index
      return spans()[chosen.value] === null ? chosen.value : null
    },
    set(index: number | null) {
      chosen.value = index ?? -1
      selectedSpan.value = index === null ? null : spans()[index]!
    },
  })
}
