/*
 * Stores the coach's proposals and turns one into a real correction on request. `draftCorrection`
 * saves a plan together with the state of the run's corrections, and `applyCorrection` refuses it
 * if that state has changed since. The applied correction carries the draft's id, and by this link
 * `statusOf` tells whether it is still in force and `revertDraft` finds it again.
 * `heartRateChanges` works out the before and after figures for a plan without changing the
 * activity.
 */
import type {
  CorrectionStatus,
  CorrectionWindow,
  HeartRatePreview,
  LapCorrectionPreview,
  LapCorrectionSpec,
} from '../../src/lib/api/corrections.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { round } from '../numbers.ts'
import type { Activity } from '../runs/activity.ts'
import { lapsOf } from '../runs/outing.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { correctHeartRate, correctLaps, nextCorrection, revertCorrection } from './apply.ts'
import { previewOf } from './heart-rates.ts'
import { recordingOf, withHeartRate } from './recording.ts'

/** Corrections that the coach has drafted. They change nothing until the runner applies them. */

type Plan =
  | { kind: 'laps'; spec: LapCorrectionSpec; preview: LapCorrectionPreview }
  | { kind: 'heartRate'; windows: CorrectionWindow[]; preview: HeartRatePreview }
export type CorrectionKind = Plan['kind']

interface Draft {
  id: number
  userId: number
  trainResultId: number
  /**
   * Stays true after a revert, so a reverted draft can't be applied a second time.
   */
  wasApplied: boolean
  isDiscarded: boolean
  /** The run's corrections when this was drafted; if they change, the draft is stale. */
  basis: string
  plan: Plan
}

const drafts = worldPart('correction-drafts', () => new Map<number, Draft>())

/**
 * Compares the trim by its values, the others by id. A run whose laps alone are corrected, with id
 * 7001, gives `[null,null,7001]`, since JSON writes undefined in a list as null.
 */
const basisOf = ({ corrections }: Activity) =>
  JSON.stringify([corrections?.trim, corrections?.heartRate?.id, corrections?.laps?.id])

const activityOf = (world: World, { userId, trainResultId }: Draft) =>
  activityWithId(diaryOf(world, userId), trainResultId)

function statusOf(world: World, draft: Draft): CorrectionStatus {
  if (draft.isDiscarded) return 'DISCARDED'
  if (!draft.wasApplied) return 'DRAFT'
  // Also counts as reverted once another correction of the same kind has taken its place: if draft
  // 7003 was applied and the runner then makes correction 7004, the ids no longer match.
  return activityOf(world, draft)?.corrections?.[draft.plan.kind]?.id === draft.id ? 'APPLIED' : 'REVERTED'
}

export const recordOfCorrection = (world: World, draft: Draft) => ({
  id: draft.id,
  trainResultId: draft.trainResultId,
  status: statusOf(world, draft),
  preview: draft.plan.preview,
})

export function findCorrectionDraft(world: World, userId: number, kind: CorrectionKind, id: number) {
  const draft = drafts(world).get(id)
  // A draft of another user or kind looks the same as one that doesn't exist.
  return draft?.userId === userId && draft.plan.kind === kind ? draft : undefined
}

export function draftCorrection(world: World, activity: Activity, plan: Plan): number {
  const { id: trainResultId, userId } = activity.item.trainResult
  // Drafts draw from the same counter as corrections. Otherwise a correction could have the id of
  // an unrelated draft, and `statusOf` would take that draft for applied.
  const id = nextCorrection(world).id++
  const basis = basisOf(activity)
  drafts(world).set(id, { id, userId, trainResultId, wasApplied: false, isDiscarded: false, basis, plan })
  return id
}

/** Undefined if it was applied, else the error code */
export function applyCorrection(
  world: World,
  draft: Draft,
  acknowledgedLapNumbers: unknown,
): string | undefined {
  const { id, plan, basis } = draft
  const activity = activityOf(world, draft)
  const prefix = plan.kind === 'laps' ? 'lap' : 'heart-rate'
  if (!activity) return 'train-result-not-found'
  if (statusOf(world, draft) !== 'DRAFT') return `${prefix}-correction-not-draft`
  // Must precede the correction itself, which changes the activity's corrections and so its basis.
  if (basisOf(activity) !== basis) return `${prefix}-correction-stale`
  const diary = diaryOf(world, draft.userId)
  const done =
    plan.kind === 'laps'
      ? correctLaps(world, diary, activity, { ...plan.spec, acknowledgedLapNumbers }, id)
      : correctHeartRate(world, diary, activity, 'AI', plan.windows, id)
  // After an error the draft remains a draft, so it can be applied later, for example once the
  // runner has acknowledged the laps.
  if (typeof done === 'string') return done
  draft.wasApplied = true
  return undefined
}

export const discardCorrection = (draft: Draft) => {
  draft.isDiscarded = true
}

export const revertDraft = (world: World, draft: Draft) =>
  revertCorrection(diaryOf(world, draft.userId), draft.plan.kind, draft.id) !== undefined

// ---- What a correction of the heart rate changes, lap by lap ----

export function heartRateChanges(activity: Activity, windows: CorrectionWindow[]): HeartRatePreview {
  const before = recordingOf(activity)
  const after = withHeartRate(before, windows)
  // A sample without a heart rate counts as 0, so a recording without any readings has a maximum
  // of 0.
  const highest = ({ samples }: typeof before) =>
    samples.reduce((most, { heartRate }) => Math.max(most, heartRate ?? 0), 0)
  const [lapsBefore, lapsAfter] = [before, after].map(({ pieces }) =>
    lapsOf(pieces).map(({ heartSum, seconds }) => round(heartSum / seconds)),
  )
  return {
    ...previewOf(before, windows),
    maxBpmBefore: highest(before),
    maxBpmAfter: highest(after),
    windows,
    laps: lapsBefore!.flatMap((avgBpmBefore, lap) => {
      // Pairs the laps by index, which relies on a heart-rate correction leaving the laps
      // themselves alone. Averages are compared after rounding, so a lap whose change disappears
      // in rounding isn't listed.
      const avgBpmAfter = lapsAfter![lap]!
      return avgBpmBefore === avgBpmAfter ? [] : { lapNumber: lap + 1, avgBpmBefore, avgBpmAfter }
    }),
    lapsUpdated: true,
    excludedSeconds: sumOf(windows.map(({ fromSecond, toSecond }) => toSecond - fromSecond)),
  }
}
