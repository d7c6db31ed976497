/*
 * Rebuilds an activity whenever one of its corrections is added, replaced or removed.
 * `changeCorrections` merges the change into the known corrections, has `remeasured` derive a new
 * activity from the uncorrected original, and puts the result into the diary. Since each change
 * starts again from the original, removing a correction needs no inverse calculation, and the
 * others stay in force. `correctionsOf` supplies that original everywhere.
 */
import { sumOf } from '../../src/lib/checks.ts'
import type { TrainResult } from '../../src/lib/api/records.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { joinedPieces, type Activity, type Corrections } from '../runs/activity.ts'
import { activityWithId, replaceRecord, type Diary } from '../training/diary.ts'
import { lapsOf, type Outing, type Piece } from '../runs/outing.ts'
import { updateCompletion } from '../training/linking.ts'
import { activityFrom } from '../runs/activity-from-samples.ts'
import {
  recordingOf,
  trimRecording,
  withHeartRate,
  withLaps,
  withTotalDistance,
  type Recording,
} from './recording.ts'

/**
 * An activity that was never corrected counts as its own original, so callers need no special
 * case.
 */
export const correctionsOf = (activity: Activity): Corrections =>
  activity.corrections ?? { original: activity }

/** The recording with all corrections except that of its laps or total distance */
export function recordingBeforeLaps(activity: Activity): Recording {
  // The trim comes first, so the windows of the heart rate apply to what the trim has kept.
  const { original, trim, heartRate } = correctionsOf(activity)
  const whole = recordingOf(original)
  const kept = trim ? trimRecording(whole, trim) : whole
  return heartRate ? withHeartRate(kept, heartRate.windows) : kept
}

/** A correction recalculates these fields. */
const MEASURED = [
  'date',
  'activeKilocalories',
  'totalElevationGainMeters',
  'totalElevationLossMeters',
  'manualDistanceKm',
] satisfies (keyof TrainResult)[]

export function changeCorrections(diary: Diary, activity: Activity, change: Partial<Corrections>): Activity {
  const known = correctionsOf(activity)
  // The original keeps the roles of its segments, which no longer fit if the number of laps changes.
  const isSameLaps = lapCountOf(activity) === lapCountOf(known.original)
  // Copies the current roles to the original, so that roles changed while a correction was in
  // force survive its removal.
  const original = isSameLaps ? { ...known.original, roles: activity.roles } : known.original
  // `change` is spread last: `{ laps: undefined }` from `revertCorrection` thus removes that
  // correction and leaves the others.
  const corrections = { ...known, original, ...change }
  const { trim, heartRate, laps } = corrections
  const isCorrected = Boolean(trim || heartRate || laps)
  const changed = { ...activity, corrections }
  const measured = isCorrected ? remeasured(changed) : original
  const { trainResult } = activity.item
  // Just these fields are taken from the new measurement; the rest of `trainResult` stays as it is
  // now. A field that the measurement lacks becomes undefined, which clears an older value.
  const figures = Object.fromEntries(MEASURED.map((field) => [field, measured.item.trainResult[field]]))
  const next = replaceRecord(diary.activities, activity, {
    ...measured,
    item: {
      trainResult: {
        ...trainResult,
        ...figures,
        nativeMetricsJson: { ...original.item.trainResult.nativeMetricsJson, ...markersOf(changed) },
      },
      summary: measured.item.summary,
    },
    roles: [activity, original].find((one) => lapCountOf(one) === lapCountOf(measured))?.roles,
    corrections: isCorrected ? corrections : undefined,
    parts: activity.parts,
  })
  updateCompletion(diary, trainResult.correspondingTrainSetId)
  // Looked up again after the completion was updated, so the caller gets the activity that the
  // diary holds by then.
  return activityWithId(diary, next.item.trainResult.id)!
}

const lapCountOf = ({ outings }: Activity) => lapsOf(joinedPieces(outings)).length

function remeasured(activity: Activity): Activity {
  const { original, laps } = correctionsOf(activity)
  const total = laps?.spec?.totalDistanceMeters
  // Without outings there are no laps or samples to work on, so the correction has to be a total
  // distance here.
  if (!original.outings.length) return byHand(original, total!)
  const before = recordingBeforeLaps(activity)
  // A total distance takes precedence over groups of laps. Without a total, `groups` must be set.
  const { startedAt, pieces, samples } = total
    ? withTotalDistance(before, total)
    : laps
      ? withLaps(before, laps.spec!.groups!)
      : before
  // The result has a single outing: the first one, with its start, steps, route length and
  // recording replaced by the corrected ones.
  const [first] = original.outings as [Outing]
  const { id, userId } = original.item.trainResult
  const metres = sumOf(pieces.map((piece) => piece.metres))
  return activityFrom(
    {
      ...first,
      startedAt,
      steps: stepsOf(pieces),
      route: first.route && { ...first.route, metres },
      recorded: { pieces, samples },
    },
    original.usualLoad,
    { id, userId },
  )
}

/** Joins neighbouring laps with the same role, unless one of them has no distance. */
function stepsOf(pieces: readonly Piece[]): Outing['steps'] {
  // Laps of WORK 1000 m, WORK 1000 m and RECOVERY 200 m become two steps, WORK 2000 m and RECOVERY
  // 200 m. A lap of 0 m becomes a step of its own that carries its seconds instead.
  const steps: Outing['steps'] = []
  for (const { role, metres, seconds } of lapsOf(pieces)) {
    const last = steps.at(-1)
    if (last?.role === role && last.metres && metres) last.metres += metres
    else steps.push({ role, effort: 0, metres, ...(!metres && { seconds }) })
  }
  return steps
}

function byHand(original: Activity, metres: number): Activity {
  const { trainResult, summary } = original.item
  // For 10,000 m in 3000 s, this is 0.83 hours, so the speed becomes 10 / 0.83 = 12 km/h. With 0
  // hours the old speed stays, which avoids a division by zero.
  const hours = parseDurationSeconds(summary?.exerciseTime) / 3600
  const distance = metres / 1000
  return {
    ...original,
    item: {
      trainResult: { ...trainResult, manualDistanceKm: distance },
      summary: { ...summary, distance, ...(hours && { avgSpeed: distance / hours }) },
    },
  }
}

/** What `nativeMetricsJson` says about the corrections */
function markersOf(activity: Activity) {
  const { original, trim, heartRate, laps } = correctionsOf(activity)
  // The removed tail is counted from the end of the original recording. If that ends at second
  // 4000 and the trim keeps 120 to 3720, the head is 120 s and the tail 280 s.
  const total = original.outings.length ? recordingOf(original).seconds.at(-1)! : 0
  return {
    ...(trim && {
      trim: {
        removedHeadSeconds: trim.keepFromSeconds,
        removedTailSeconds: Math.max(0, total - trim.keepToSeconds),
      },
    }),
    ...(heartRate && {
      heartRateCorrection: {
        correctionId: heartRate.id,
        windows: heartRate.windows,
        correctedSeconds: sumOf(heartRate.windows.map(({ fromSecond, toSecond }) => toSecond - fromSecond)),
        createdBy: heartRate.createdBy,
      },
    }),
    ...(laps && {
      lapCorrection: {
        correctionId: laps.id,
        streamCorrected: original.outings.length > 0,
        correctedLapCount: laps.preview?.correctableLapCount ?? 0,
        deltaMeters: laps.preview?.deltaMeters ?? 0,
      },
    }),
  }
}
