/*
 * Suggests corrected distances for laps and previews what a requested correction would change.
 * `lapCorrectionState` derives the likely reps from the planned session or from the laps, and
 * `matchReps` assigns them to recorded laps to see how far these are off. `previewLaps` checks a
 * request and either returns an error code or the figures that `correctLaps` stores with the
 * correction. Both look at the laps as they were before any lap correction, so repeated
 * corrections don't add up.
 */
import { createHash } from 'node:crypto'
import type {
  LapCorrectionMode,
  LapCorrectionPreview,
  LapCorrectionSpec,
  LapCorrectionState,
  LapGroup,
  LapRepGroup,
  LapRepMatch,
  LapRepMatching,
} from '../../src/lib/api/corrections.ts'
import { isRecord, sumOf } from '../../src/lib/checks.ts'
import { isValidLapGroupDraft } from '../../src/activity/corrections/laps/lap-correction.ts'
import { validateLapGroups } from '../../src/activity/corrections/laps/lap-edits.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { taskDistanceKm } from '../../src/training/workout/targets.ts'
import type { Activity } from '../runs/activity.ts'
import { trainSetWithId, type Diary } from '../training/diary.ts'
import { lapsOf, type Stretch } from '../runs/outing.ts'
import { correctionsOf, recordingBeforeLaps } from './correct.ts'

/** Corrected lap distances: what the service suggests, and what a correction would change */

/**
 * If a lap's distance changes by more than this share, the runner has to confirm it; above `MAX_DEVIATION`, the
 * correction is refused.
 */
const CONFIRM_ABOVE = 0.05
/**
 * Also the tolerance within which `matchReps` takes a lap for a rep. For a recorded lap of 400 m,
 * 430 m needs a confirmation and 450 m is refused.
 */
const MAX_DEVIATION = 0.1
/** From this average deviation on, the correction is offered prominently. */
const SUGGEST_FROM = 0.015

/**
 * An activity without outings has no laps, so it can be corrected by its total distance but not by
 * groups.
 */
const lapsBefore = (activity: Activity): Stretch[] =>
  activity.outings.length ? lapsOf(recordingBeforeLaps(activity).pieces) : []

/** Differs once the laps or their correction have changed, so that a correction of the old laps can be refused. */
const fingerprintOf = (activity: Activity, laps: readonly Stretch[]) =>
  createHash('sha256')
    .update(
      JSON.stringify([laps.map(({ startS, metres }) => [startS, metres]), correctionsOf(activity).laps?.id]),
    )
    .digest('hex')
    .slice(0, 24)

/**
 * The summary holds kilometres and takes precedence over the distance entered by hand; without
 * either, the total is 0.
 */
const totalOf = ({ item: { trainResult, summary } }: Activity) =>
  Math.round((summary?.distance ?? trainResult.manualDistanceKm ?? 0) * 1000)

const modeOf = ({ totalDistanceMeters }: LapCorrectionSpec): LapCorrectionMode =>
  totalDistanceMeters ? 'TOTAL' : 'SEGMENTS'

// ---- Suggestions ----

function matchReps(laps: readonly Stretch[], reps: readonly LapRepGroup[]): Required<LapRepMatching> {
  const matches: LapRepMatch[] = []
  const unmatched: LapRepGroup[] = []
  // The search continues after the last match, so reps are matched in order and no lap is used
  // twice. A rep without a match leaves this unchanged, which gives the following reps the same
  // laps to choose from.
  let next = 0
  for (const { distanceMeters, count } of reps) {
    for (let rep = 0; rep < count; rep++) {
      const lap = laps.findIndex(
        ({ role, metres }, index) =>
          index >= next && role === 'WORK' && Math.abs(distanceMeters / metres - 1) <= MAX_DEVIATION,
      )
      if (lap < 0) {
        // Each missing rep is listed separately: three reps of 400 m without a lap make three
        // entries with a count of 1.
        unmatched.push({ distanceMeters, count: 1 })
        continue
      }
      next = lap + 1
      const { metres, seconds } = laps[lap]!
      // A rep of 400 m recorded as 390 m has a factor of 1.026 and no warning; recorded as 380 m,
      // it has 1.053 and needs a confirmation.
      const factor = distanceMeters / metres
      matches.push({
        lapNumber: lap + 1,
        nominalMeters: distanceMeters,
        recordedMeters: metres,
        originalPaceSecPerKm: (seconds * 1000) / metres,
        factor,
        warning: Math.abs(factor - 1) > CONFIRM_ABOVE,
      })
    }
  }
  return { matches, unmatched }
}

function suggestionFor(diary: Diary, { item }: Activity, laps: readonly Stretch[]) {
  const planned = trainSetWithId(diary, item.trainResult.correspondingTrainSetId ?? 0)
  const block = singleRepeatBlock(planned?.details?.trainTask)
  const km = block && taskDistanceKm(block.work)
  // The plan is used if it has a single repeat block whose work has a distance: 8 times 0.4 km
  // becomes 8 reps of 400 m. Otherwise, the recorded laps decide.
  if (km) {
    const reps = [{ distanceMeters: Math.round(km * 1000), count: block.repeats }]
    return { suggestedReps: reps, suggestionSource: 'PLANNED_SESSION' }
  }
  // Without recoveries between them, the laps are the kilometres of a steady run, not reps.
  const isStructured = laps.some(({ role }) => role === 'RECOVERY')
  const reps: LapRepGroup[] = []
  for (const { role, metres } of isStructured ? laps : []) {
    // To the nearest 100 m: 388 m counts as 400 m, while anything under 50 m becomes 0 and is
    // skipped.
    const distanceMeters = Math.round(metres / 100) * 100
    if (role !== 'WORK' || !distanceMeters) continue
    const last = reps.at(-1)
    // Recoveries were skipped above, so they don't separate equal reps: 388 m, a recovery and 392
    // m make 2 reps of 400 m. A rep of another length in between starts a new entry.
    if (last?.distanceMeters === distanceMeters) last.count++
    else reps.push({ distanceMeters, count: 1 })
  }
  return { suggestedReps: reps, suggestionSource: 'PACE_PATTERN' }
}

export function lapCorrectionState(diary: Diary, activity: Activity): LapCorrectionState {
  const laps = lapsBefore(activity)
  const { laps: applied } = correctionsOf(activity)
  const suggestion = suggestionFor(diary, activity, laps)
  const { matches } = matchReps(laps, suggestion.suggestedReps)
  // The average over the matched laps, or 0 if none match, since dividing by 1 avoids 0 / 0. Reps
  // of 400 m recorded as 390 m deviate by 0.026 and are offered prominently; recorded as 396 m,
  // they deviate by 0.010 and aren't.
  const deviation = sumOf(matches.map(({ factor }) => Math.abs(factor - 1))) / (matches.length || 1)
  return {
    ...suggestion,
    originalLaps: laps.map(({ metres, seconds, elapsed }) => ({
      totalDistanceMeters: metres,
      totalTimerTimeSeconds: seconds,
      totalElapsedTimeSeconds: elapsed,
    })),
    prominent: !applied && deviation >= SUGGEST_FROM,
    suggestedPreview: { correctableLapCount: matches.length },
    activeMode: applied ? modeOf(applied.spec!) : null,
    applied: applied ?? null,
    totalDistanceMeters: totalOf(activity),
    sourceFingerprint: fingerprintOf(activity, laps),
  }
}

// ---- Previews ----

export const isLapReps = (value: unknown): value is LapRepGroup[] =>
  Array.isArray(value) && value.every(isRecord) && isValidLapGroupDraft(value as unknown as LapRepGroup[])

export const matchLaps = (activity: Activity, reps: readonly LapRepGroup[]) =>
  matchReps(lapsBefore(activity), reps)

/** A preview of the correction, or the error code */
export function previewLaps(activity: Activity, spec: LapCorrectionSpec): LapCorrectionPreview | string {
  const laps = lapsBefore(activity)
  const sourceFingerprint = fingerprintOf(activity, laps)
  const { laps: applied } = correctionsOf(activity)
  // The fingerprint is optional; a request without one is checked against the current laps without
  // this protection.
  if (spec.sourceFingerprint && spec.sourceFingerprint !== sourceFingerprint) return 'lap-correction-stale'
  // Groups and a total share the one `laps` correction, so the applied one has to be reverted
  // before the other mode can be used.
  if (applied && modeOf(applied.spec!) !== modeOf(spec)) return 'distance-correction-mode-conflict'

  const { totalDistanceMeters: total, groups } = spec
  if (total) {
    // The baseline is the uncorrected total. If it is 0, there is no distance to correct from.
    const before = totalOf(correctionsOf(activity).original)
    if (!before) return 'total-distance-no-baseline'
    // Because the range check is negated as a whole, a value that doesn't compare as a number,
    // such as 'abc', is refused, too.
    if (!(total >= 100 && total <= 1_000_000)) return 'lap-correction-invalid-spec'
    // Compares with the current total rather than the original one, and so does `deltaMeters`:
    // 10,000 m requested for a run that now has 9700 m gives 300.
    if (Math.round(total) === totalOf(activity)) return 'lap-correction-nothing-to-correct'
    return {
      groups: [],
      warningLapNumbers: [],
      deltaMeters: total - totalOf(activity),
      streamAligned: activity.outings.length > 0,
      sourceFingerprint,
    }
  }

  if (!Array.isArray(groups) || !validateLapGroups(groups as LapGroup[], laps.length))
    return 'lap-correction-invalid-spec'
  // Lap numbers start at 1. The distance of a group holds for its laps together: laps of 195 m and
  // 190 m set to 400 m deviate by 400 / 385 − 1 = 0.039.
  const metresOf = ({ lapNumbers }: LapGroup) => sumOf(lapNumbers.map((number) => laps[number - 1]!.metres))
  // A group without a distance keeps its recorded length, so it has no deviation and a factor of
  // 1.
  const deviationOf = (group: LapGroup) =>
    group.distanceMeters ? Math.abs(group.distanceMeters / metresOf(group) - 1) : 0
  if (groups.some((group) => deviationOf(group) > MAX_DEVIATION)) return 'lap-correction-invalid-spec'
  // In seconds per kilometre: 90 s over 390 m is a pace of 231, and over the corrected 400 m it is
  // 225.
  const paceOf = ({ lapNumbers }: LapGroup, metres: number) =>
    (sumOf(lapNumbers.map((number) => laps[number - 1]!.seconds)) * 1000) / metres
  // A single lap that changes by less than half a metre is a `noop`. A group of several laps isn't
  // one even with an unchanged length, because joining them is a change in itself.
  const changes = groups.map((group) => ({
    ...group,
    recordedMeters: metresOf(group),
    factor: (group.distanceMeters ?? metresOf(group)) / metresOf(group),
    originalPaceSecPerKm: paceOf(group, metresOf(group)),
    correctedPaceSecPerKm: paceOf(group, group.distanceMeters ?? metresOf(group)),
    noop:
      group.lapNumbers.length === 1 &&
      Math.abs((group.distanceMeters ?? metresOf(group)) - metresOf(group)) < 0.5,
  }))
  if (changes.every(({ noop }) => noop)) return 'lap-correction-nothing-to-correct'
  // `correctLaps` refuses the correction until each of the `warningLapNumbers` is acknowledged.
  // `deltaMeters` is measured from the recorded laps, not from an earlier correction of them.
  return {
    groups: changes,
    correctableLapCount: sumOf(
      changes.map(({ noop, distanceMeters, lapNumbers }) =>
        !noop && distanceMeters ? lapNumbers.length : 0,
      ),
    ),
    warningLapNumbers: groups
      .filter((group) => deviationOf(group) > CONFIRM_ABOVE)
      .flatMap((group) => group.lapNumbers),
    deltaMeters: sumOf(
      groups.map((group) => (group.distanceMeters ? group.distanceMeters - metresOf(group) : 0)),
    ),
    streamAligned: true,
    sourceFingerprint,
  }
}
