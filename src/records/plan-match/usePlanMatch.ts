/*
 * Reads the plan match of an activity and keeps the cached answer current. A `PLAN_MATCH_UPDATED`
 * event or a call of `replace` writes a match straight into the cache, while a new cache
 * generation of the schedule reports plan matches as changed. The listener goes with the
 * surrounding scope.
 */
import { onScopeDispose, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { changed, queryClient, useRead } from '@/lib/api/read'
import { useScheduleStore } from '@/training/schedule'
import { runnerId } from '@/lib/session'
import { PLAN_MATCH_UPDATED } from '@/training/entries/plan-match'

/** Which session a run carried out; follows what the runner decides, here or in the calendar. */
export function usePlanMatch(
  activityId: MaybeRefOrGetter<number | null>,
  { every, when = true }: { every?: number; when?: MaybeRefOrGetter<boolean> } = {},
) {
  const keyOf = (id: number | null) => ['plan-match', id]
  const read = useRead(
    () => keyOf(toValue(activityId)),
    () => activityPlanMatchApi.get(toValue(activityId)!),
    { every, when: () => toValue(activityId) !== null && toValue(when) },
  )

  async function replace(match: ActivityPlanMatch) {
    // The key has the id of the match itself, so an event about another activity updates that
    // activity's entry, not the one read here.
    const queryKey = [runnerId.value, ...keyOf(match.activityId)]
    // An answer on its way is from before.
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData(queryKey, match)
  }
  const follow = (event: Event) => void replace((event as CustomEvent<ActivityPlanMatch>).detail)
  window.addEventListener(PLAN_MATCH_UPDATED, follow)
  onScopeDispose(() => window.removeEventListener(PLAN_MATCH_UPDATED, follow))

  const schedule = useScheduleStore()
  watch(
    () => schedule.cacheGeneration,
    () => void changed('plan-match'),
  )
  return { match: read.data, replace }
}
