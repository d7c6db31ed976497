import { computed, onMounted, ref } from 'vue'
import type { TrainResultItem } from '@/lib/api/records'

/** So many are read within a frame. */
const FEW_SAMPLES = 8000

/**
 * A long activity first without its samples, so that its figures stand at once; what the samples tell follows when
 * these are painted.
 */
export function useFiguresFirst(activity: () => TrainResultItem) {
  const hasSamples = ref((activity().trainResult.data?.length ?? 0) < FEW_SAMPLES)
  onMounted(() =>
    requestAnimationFrame(() =>
      setTimeout(() => {
        hasSamples.value = true
      }),
    ),
  )
  const shown = computed(() => {
    const item = activity()
    return hasSamples.value ? item : { ...item, trainResult: { ...item.trainResult, data: null } }
  })
  return { shown, hasSamples }
}
