import { toValue, type MaybeRefOrGetter } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { holdAnswer, useRead } from '@/lib/api/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'

/** One finished activity with all its samples; null reads nothing. */
export const useActivity = (id: MaybeRefOrGetter<number | null>) =>
  useRead(
    () => trainingKeys.activity(toValue(id)),
    () => scheduleApi.getTrainResultById(toValue(id)!),
    { when: () => toValue(id) !== null },
  )

/** Which session a run carried out; null reads nothing. */
export const usePlanMatch = (
  activityId: MaybeRefOrGetter<number | null>,
  { every, when = true }: { every?: number; when?: MaybeRefOrGetter<boolean> } = {},
) =>
  useRead(
    () => trainingKeys.match(toValue(activityId)),
    () => activityPlanMatchApi.get(toValue(activityId)!),
    { every, when: () => toValue(activityId) !== null && toValue(when) },
  )

/** What the service says of a match after a decision, wherever it was taken */
export const holdPlanMatch = (match: ActivityPlanMatch) =>
  holdAnswer(match, ...trainingKeys.match(match.activityId))
