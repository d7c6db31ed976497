import { computed, ref } from 'vue'
import type { SampleSpan } from '@/training/track'
import { isSameSpan } from './stretches'
import { useActivityFocus } from './useActivityFocus'

/** Which of the bars is chosen, by its place; map and chart show where it was. */
export function useChosenBar(spans: () => readonly (SampleSpan | null)[]) {
  const { selectedSpan } = useActivityFocus()
  /** For bars that are nowhere on a track */
  const chosen = ref(-1)
  return computed({
    get() {
      const place = spans().findIndex((span) => isSameSpan(span, selectedSpan.value))
      if (place >= 0) return place
      return spans()[chosen.value] === null ? chosen.value : null
    },
    set(place: number | null) {
      chosen.value = place ?? -1
      selectedSpan.value = place === null ? null : spans()[place]!
    },
  })
}
