import { computed, inject, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import type { PaceBand } from '@/training/inputs/pace-range'
import { useNewestPlan } from './shown'

const WRITES_FOR_OTHERS: InjectionKey<true> = Symbol('writes-for-others')
/** Whoever writes for a team sees none of their own paces: they would look like its. */
export const hideOwnPaces = () => provide(WRITES_FOR_OTHERS, true)

/**
 * The runner's own paces for every intensity, as their newest plan counts with them. Null until they are known; empty
 * without a plan, and when it could not be read: nobody has to wait for them.
 */
export function usePaceBandTable(when: MaybeRefOrGetter<boolean> = true) {
  const areHidden = inject(WRITES_FOR_OTHERS, false)
  const { newestPlan, isError } = useNewestPlan(() => !areHidden && toValue(when))
  return computed<PaceBand[] | null>(() => {
    if (areHidden) return []
    if (newestPlan.value === undefined && !isError.value) return null
    // One that is open at an end, such as all sprints, gives nobody a pace to run.
    return (newestPlan.value?.paceBandTable ?? []).flatMap(({ key, zone, name, fast, slow }) =>
      fast && slow ? [{ key, zone, name, fast, slow }] : [],
    )
  })
}
