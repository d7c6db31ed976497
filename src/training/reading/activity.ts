import { toValue, type MaybeRefOrGetter } from 'vue'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { cacheAnswer, readOnce, useRead } from '@/lib/requests/read'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { trainingKeys } from '@/lib/api/schedule'
import { startViewBlock } from '@/lib/telemetry'
import { requestsFor } from './requests'
import { withTrack, type Activity } from './columns'
import { exchangeInWorker } from './exchange-in-worker'
import { activityKeyForSubject, useSubject, type Subject } from './subject'

async function readActivity(subject: Subject, id: number): Promise<ApiEnvelope<Activity>> {
  const span = startViewBlock('activity_detail', { cacheStatus: 'network' })
  try {
    const answer = await requestsFor(subject).activity(id, { exchange: exchangeInWorker })
    const activity = answer.data && withTrack(answer.data)
    span.end(activity ? 'ready' : 'error', { inputCount: activity?.track?.count ?? 0 })
    return { ...answer, data: activity }
  } catch (failure) {
    span.end('error')
    throw failure
  }
}

/** One finished activity with its samples; nothing is read while `id` is null. */
export function useActivity(id: MaybeRefOrGetter<number | null>) {
  const subject = useSubject()
  return useRead(
    () => activityKeyForSubject(trainingKeys.activity(toValue(id)), subject),
    () => readActivity(subject, toValue(id)!),
    { when: () => toValue(id) !== null },
  )
}

/** Loads an activity while its page is still being built. If that fails, the page tries again. */
export function useActivityPreload() {
  const subject = useSubject()
  return (id: number) =>
    void readOnce(activityKeyForSubject(trainingKeys.activity(id), subject), () =>
      readActivity(subject, id),
    ).catch(() => {})
}

/** How an activity matches a planned session; nothing is read while `activityId` is null. */
export const usePlanMatch = (
  activityId: MaybeRefOrGetter<number | null>,
  { every, when = true }: { every?: number; when?: MaybeRefOrGetter<boolean> } = {},
) =>
  useRead(
    () => trainingKeys.match(toValue(activityId)),
    () => activityPlanMatchApi.get(toValue(activityId)!),
    { mayBeNone: true, every, when: () => toValue(activityId) !== null && toValue(when) },
  )

/** Caches a match that the service just returned, so that every screen shows it. */
export const cachePlanMatch = (match: ActivityPlanMatch) =>
  cacheAnswer(match, ...trainingKeys.match(match.activityId))
