import { computed } from 'vue'
import type { BestEffort } from '@/lib/api/schedule'
import { PB_PACE_FACTORS, type BestTimeKey } from '@/training/ability/estimate'
import { vdotFromEffort } from '@/training/ability/vdot'
import { useBestEfforts } from '@/training/ability/useBestEfforts'

/** What the recorded runs say of each distance, for who is asked for a time anyway */
export function useFastestRuns() {
  const { efforts } = useBestEfforts()
  const fastest = computed(
    () =>
      new Map<BestTimeKey, BestEffort>(
        PB_PACE_FACTORS.flatMap(({ key, km }) => {
          const effort = efforts.value?.distances.find(
            ({ distanceM }) => Math.floor(distanceM) === Math.floor(km * 1000),
          )
          return effort?.best?.trainResultId ? [[key, effort.best] as const] : []
        }),
      ),
  )
  return {
    fastest,
    /** That of the best run */
    distance: computed(() => {
      const worthOf = ([, run]: [BestTimeKey, BestEffort]) =>
        vdotFromEffort(run.distanceM, run.elapsedSeconds) ?? 0
      return [...fastest.value].sort((one, other) => worthOf(other) - worthOf(one))[0]?.[0]
    }),
  }
}
