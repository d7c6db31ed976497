import { computed, shallowRef } from 'vue'
import { daysBetween } from '@/lib/time'
import type { TrendBucket } from './buckets'
import type { TrendColumns } from './useTrendColumns'

/** Which column is pointed at, and which one is chosen. */
export function useTrendCursor({
  today,
  buckets,
  granularity,
  inSight,
  placeAt,
  bringIntoSight,
}: TrendColumns) {
  /** Under the mouse */
  const pointed = shallowRef<TrendBucket | null>(null)
  const chosen = shallowRef<TrendBucket | null>(null)
  /** The column chosen at this granularity. Without one, the current week or month; null if the columns are days. */
  const selected = computed(() => {
    if (chosen.value?.granularity === granularity.value) {
      return buckets.value[placeAt(daysBetween(today.value, chosen.value.dateFrom))] ?? null
    }
    return granularity.value === 'day' ? null : (buckets.value[placeAt(0)] ?? null)
  })
  function choose(index: number) {
    chosen.value = buckets.value[Math.min(buckets.value.length - 1, Math.max(0, index))] ?? null
    if (chosen.value) bringIntoSight(chosen.value)
  }
  return {
    pointed,
    selected,
    choose,
    /** The column under the mouse, or else the selected one, as long as it is in sight */
    read: computed(() => {
      const bucket = pointed.value ?? selected.value
      return bucket && inSight.value.includes(bucket) ? bucket : null
    }),
  }
}
