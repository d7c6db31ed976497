import type { LapCorrectionRecord, LapCorrectionSpec } from '../../src/lib/api/corrections.ts'
import type { Activity } from '../runs/activity.ts'
import type { Diary } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { correct } from './correct.ts'
import { previewHeartRate } from './heart-rates.ts'
import { previewLaps } from './lap-distances.ts'

/** Corrections that a runner saw beforehand. Each answers what was done, or why nothing was. */

export const nextCorrection = worldPart('next-correction-id', () => ({ id: 7001 }))

/** Who doesn't want the heart rate of new runs to be repaired by itself */
export const byHandOnly = worldPart('heart-rate-by-hand', () => new Set<number>())

interface Acknowledged {
  acknowledgedTotalDistance?: unknown
  acknowledgedLapNumbers?: unknown
}

export function correctLaps(
  world: World,
  diary: Diary,
  activity: Activity,
  { acknowledgedTotalDistance, acknowledgedLapNumbers, ...spec }: LapCorrectionSpec & Acknowledged,
  /** Of the draft that it was */
  draftId?: number,
): LapCorrectionRecord | string {
  const preview = previewLaps(activity, spec)
  if (typeof preview === 'string') return preview
  if (spec.totalDistanceMeters && !acknowledgedTotalDistance) return 'total-distance-unacknowledged'
  const vouchedFor = Array.isArray(acknowledgedLapNumbers) ? acknowledgedLapNumbers : []
  if (!preview.warningLapNumbers!.every((number) => vouchedFor.includes(number)))
    return 'lap-correction-warnings-unacknowledged'
  const { id: trainResultId } = activity.item.trainResult
  const laps = { id: draftId ?? nextCorrection(world).id++, trainResultId, spec, preview }
  correct(diary, activity, { laps })
  return laps
}

/** Without `windows` it finds the stretches itself. */
export function repairHeartRate(
  world: World,
  diary: Diary,
  activity: Activity,
  createdBy: 'USER' | 'AI' | 'AUTO',
  windows?: unknown,
  draftId?: number,
) {
  const repair = previewHeartRate(activity, windows)
  if (typeof repair === 'string') return repair
  const id = draftId ?? nextCorrection(world).id++
  correct(diary, activity, { heartRate: { id, windows: repair.windows, createdBy } })
  return { id, trainResultId: activity.item.trainResult.id, windows: repair.windows }
}

/** Undefined where there is no such correction */
export function revert(diary: Diary, kind: 'laps' | 'heartRate', id: number): Activity | undefined {
  const activity = diary.activities.find(({ corrections }) => corrections?.[kind]?.id === id)
  return activity && correct(diary, activity, { [kind]: undefined })
}
