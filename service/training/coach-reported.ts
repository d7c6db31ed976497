import { isRecord } from '../../src/lib/checks.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { worldPart, type World } from '../world.ts'
import { addManualActivity } from './by-hand.ts'
import { activityWithId, changeActivity, diaryOf } from './diary.ts'

/** Training that runners reported to the coach, by the id of the draft from which it was saved */

const reported = worldPart('chat-reported', () => new Map<string, { userId: number; activityId: number }>())

/** The id of the activity that was saved from this draft; null if the runner has no such activity */
export function reportedActivityId(world: World, userId: number, draftId: unknown): number | null {
  const known = reported(world).get(String(draftId))
  const isThere = known?.userId === userId && activityWithId(diaryOf(world, userId), known.activityId)
  return isThere ? known.activityId : null
}

export function saveReportedActivity(world: World, userId: number, body: unknown) {
  if (!isRecord(body) || !isDateKey(body.date) || typeof body.draftId !== 'string') return null
  const { draftId, date, startTime, activityType, note } = body
  const [distanceKm, durationSeconds] = [Number(body.distanceKm) || 0, Number(body.durationSeconds) || 0]
  if (!distanceKm && !durationSeconds) return null
  const before = reportedActivityId(world, userId, draftId)
  if (before) return { trainResultId: before, alreadyThere: true }
  const diary = diaryOf(world, userId)
  const activity = addManualActivity(diary, {
    date: `${date}T${typeof startTime === 'string' ? startTime : '00:00'}`,
    activityType: String(activityType),
    ...(typeof note === 'string' && { description: note }),
    ...(distanceKm && { distanceKm }),
    ...(durationSeconds && { durationSeconds }),
  })
  if (!startTime)
    changeActivity(diary, activity, { nativeMetricsJson: { datePrecision: 'DATE_ONLY', activityDate: date } })
  const { id } = activity.item.trainResult
  reported(world).set(draftId, { userId, activityId: id })
  return { trainResultId: id, alreadyThere: false }
}
