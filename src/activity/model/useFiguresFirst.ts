import { computed, ref, watch } from 'vue'
import type { TrainResultItem } from '@/lib/api/records'

/** So many are read within a frame. */
const FEW_SAMPLES = 8000

/**
 * An activity first without its samples, so that its figures stand at once; what the samples tell follows when these
 * are painted. While only the list's record is known, they are still on their way.
 */
export function useFiguresFirst(activity: () => TrainResultItem, isComplete: () => boolean) {
  const isFew = () => (activity().trainResult.data?.length ?? 0) < FEW_SAMPLES
  const hasSamples = ref(isComplete() && isFew())
  watch(
    isComplete,
    (complete) => {
      if (complete && !hasSamples.value) {
        requestAnimationFrame(() => setTimeout(() => (hasSamples.value = true)))
      }
    },
    { immediate: true },
  )
  const shown = computed(() => {
    const item = activity()
    return hasSamples.value ? item : { ...item, trainResult: { ...item.trainResult, data: null } }
  })
  return { shown, hasSamples }
}
