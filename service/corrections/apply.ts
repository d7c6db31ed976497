import type { LapCorrectionRecord, LapCorrectionSpec } from '../../src/lib/api/corrections.ts'
import type { Activity } from '../runs/activity.ts'
import type { Diary } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { changeCorrections } from './correct.ts'
import { previewHeartRate } from './heart-rates.ts'
import { previewLaps } from './lap-distances.ts'

/** Applies and reverts corrections of heart rates, laps and distances. A returned string is an error code. */

export const nextCorrection = worldPart('next-correction-id', () => ({ id: 7001 }))

/** Runners who have switched off the automatic correction of heart rates in new runs */
export const autoCorrectionOptOuts = worldPart('heart-rate-by-hand', () => new Set<number>())

interface Acknowledged {
  acknowledgedTotalDistance?: unknown
  acknowledgedLapNumbers?: unknown
}

export function correctLaps(
  world: World,
  diary: Diary,
  activity: Activity,
  { acknowledgedTotalDistance, acknowledgedLapNumbers, ...spec }: LapCorrectionSpec & Acknowledged,
  /** The id of the coach's draft, if he made one; the correction keeps it. */
  draftId?: number,
): LapCorrectionRecord | string {
  const preview = previewLaps(activity, spec)
  if (typeof preview === 'string') return preview
  if (spec.totalDistanceMeters && !acknowledgedTotalDistance) return 'total-distance-unacknowledged'
  const acknowledged = Array.isArray(acknowledgedLapNumbers) ? acknowledgedLapNumbers : []
  if (!preview.warningLapNumbers!.every((number) => acknowledged.includes(number)))
    return 'lap-correction-warnings-unacknowledged'
  const { id: trainResultId } = activity.item.trainResult
  const laps = { id: draftId ?? nextCorrection(world).id++, trainResultId, spec, preview }
  changeCorrections(diary, activity, { laps })
  return laps
}

/** Without `windows` it corrects what looks suspicious. */
export function correctHeartRate(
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
  changeCorrections(diary, activity, { heartRate: { id, windows: repair.windows, createdBy } })
  return { id, trainResultId: activity.item.trainResult.id, windows: repair.windows }
}

/** Undefined if there is no such correction */
export function revertCorrection(diary: Diary, kind: 'laps' | 'heartRate', id: number): Activity | undefined {
  const activity = diary.activities.find(({ corrections }) => corrections?.[kind]?.id === id)
  return activity && changeCorrections(diary, activity, { [kind]: undefined })
}
