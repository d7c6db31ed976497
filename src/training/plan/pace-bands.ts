import { computed, inject, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import type { PaceBand } from '@/training/inputs/pace-range'
import { useNewestPlan } from './shown'

const WRITES_FOR_OTHERS: InjectionKey<true> = Symbol('writes-for-others')
/** For forms in which the runner writes for a team: their own paces would look like the team's. */
export const hideOwnPaces = () => provide(WRITES_FOR_OTHERS, true)

/**
 * The runner's own pace bands, from their newest plan. Null until they are loaded; empty without a plan, if it can't be
 * read, and after `hideOwnPaces`.
 */
export function usePaceBandTable(when: MaybeRefOrGetter<boolean> = true) {
  const areHidden = inject(WRITES_FOR_OTHERS, false)
  const { newestPlan, isError } = useNewestPlan(() => !areHidden && toValue(when))
  return computed<PaceBand[] | null>(() => {
    if (areHidden) return []
    if (newestPlan.value === undefined && !isError.value) return null
    // A band that is open at one end, such as sprints, gives no pace to aim at.
    return (newestPlan.value?.paceBandTable ?? []).flatMap(({ key, zone, name, fast, slow }) =>
      fast && slow ? [{ key, zone, name, fast, slow }] : [],
    )
  })
}
