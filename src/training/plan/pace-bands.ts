import { computed, type MaybeRefOrGetter } from 'vue'
import type { PaceBand } from '@/training/inputs/pace-range'
import { useNewestPlan } from './shown'

/**
 * The runner's own paces for every intensity, as their newest plan counts with them. Null until they are known; empty
 * without a plan, and when it could not be read: nobody has to wait for them.
 */
export function usePaceBandTable(when: MaybeRefOrGetter<boolean> = true) {
  const { newestPlan, isError } = useNewestPlan(when)
  return computed<PaceBand[] | null>(() => {
    if (newestPlan.value === undefined && !isError.value) return null
    // One that is open at an end, such as all sprints, gives nobody a pace to run.
    return (newestPlan.value?.paceBandTable ?? []).flatMap(({ key, zone, name, fast, slow }) =>
      fast && slow ? [{ key, zone, name, fast, slow }] : [],
    )
  })
}
