/*
 * Turns the laps of an activity into segments with roles and derives the workout from them.
 * segmentationOf joins the outings into pieces, groups these into laps, and makes one segment for
 * each lap. Laps, segments and native laps therefore share an index, and the key lap-1, lap-2 and
 * so on ties them together. The workout structure is built from the segments, the kilometre splits
 * from the finer pieces, and the load segments from both laps and segments. Nothing is kept
 * between calls.
 */
import { createHash } from 'node:crypto'
import type { LoadSegment } from '../../src/lib/api/records.ts'
import type {
  ActivitySegment,
  ActivitySegmentation,
  SegmentRole,
} from '../../src/training/zones/segmentation.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { formatMetres } from '../../src/lib/durations.ts'
import { zoneName } from '../../src/training/workout/zone-names.ts'
import { joinedPieces, lapZone, TRAINING_CLASSES, type Activity } from './activity.ts'
import { loadProfile } from '../fitness.ts'
import { round } from '../numbers.ts'
import { lapsOf, slopeFactor, zoneThreshold, type Outing, type Piece, type Stretch } from './outing.ts'

/** Divides an activity: the watch's laps become segments with roles, which form a workout. */

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * A sum of 0 gives null, so a lap without readings shows no value instead of 0, and a lap of no
 * length is not divided by zero. 45,000 over 300 seconds gives 150.
 */
const mean = (sum: number, seconds: number) => (sum ? round(sum / seconds, 1) : null)

const isoMoment = (startedAt: number, seconds: number) => new Date(startedAt + seconds * 1000).toISOString()

/** The figures of a lap whose distance was corrected, with kilometre splits if it is longer than 1 km */
function correctedFigures({ originalM, metres, seconds }: Stretch) {
  // Spreading null adds nothing, so an uncorrected lap gets none of these fields in nativeLap.
  if (!originalM) return null
  // A lap of 2500 m gives the indices 0, 1 and 2; one of exactly 1000 m gives none.
  const kilometres = metres > 1000 ? Array.from({ length: Math.ceil(metres / 1000) }, (_, km) => km) : []
  return {
    originalDistanceMeters: originalM,
    splitMethod: 'LAP_DISTANCE_LINEAR',
    correctedSplits: kilometres.map((km) => {
      // The last split takes what is left, and time is shared out by distance: 2500 m in 750 s
      // becomes 1000, 1000 and 500 m in 300, 300 and 150 s.
      const length = Math.min(1000, metres - km * 1000)
      return { totalDistanceMeters: length, totalTimerTimeSeconds: (seconds * length) / metres }
    }),
  }
}

/**
 * The lap as the watch recorded it, without a role. Its evidenceId must be formed as in segmentOf,
 * whose evidenceRefs and sourceRanges point to it.
 */
const nativeLap = (lap: Stretch, index: number, startedAt: number) => ({
  evidenceId: `lap-${index + 1}`,
  effectiveCorrection: lap.originalM ? 'DISTANCE' : 'NONE',
  metrics: {
    startTime: isoMoment(startedAt, lap.startS),
    timestamp: isoMoment(startedAt, lap.startS + lap.elapsed),
    totalElapsedTimeSeconds: lap.elapsed,
    totalTimerTimeSeconds: lap.seconds,
    totalDistanceMeters: lap.metres,
    avgHeartRate: mean(lap.heartSum, lap.seconds),
    avgCadence: mean(lap.cadenceSum, lap.seconds),
    ...correctedFigures(lap),
  },
})

/**
 * segmentOf gives 0.91 to the automatic role and 0.03 to the other three, which adds up to 1.
 * Another role here would break that sum.
 */
export const ROLES: SegmentRole[] = ['WARMUP', 'WORK', 'RECOVERY', 'COOLDOWN']

/**
 * The id is hashed from the activity and the lap's position and size, but not its role, so it
 * survives a correction by the runner. A chosen role replaces role alone; automaticRole and the
 * probabilities still tell what the lap itself suggested.
 */
const segmentOf = (
  lap: Stretch,
  index: number,
  activityId: number,
  chosenRole: SegmentRole | undefined,
): ActivitySegment => ({
  segmentId: `seg-${hashOf(`${activityId}:${lap.startM}:${lap.startS}:${lap.metres}:${lap.seconds}`)}`,
  role: chosenRole ?? lap.role,
  roleKey: `lap-${index + 1}`,
  roleOrigin: chosenRole ? 'USER' : 'AUTO',
  automaticRole: lap.role,
  roleProbabilities: Object.fromEntries(ROLES.map((role) => [role, role === lap.role ? 0.91 : 0.03])),
  distanceM: lap.metres,
  durationS: lap.seconds,
  distanceStartM: lap.startM,
  distanceEndM: lap.startM + lap.metres,
  elapsedStartS: lap.startS,
  elapsedEndS: lap.startS + lap.elapsed,
  metrics: {
    avgHeartRate: mean(lap.heartSum, lap.seconds),
    avgCadence: mean(lap.cadenceSum, lap.seconds),
  },
  evidenceRefs: [`lap-${index + 1}`],
  sourceRanges: [{ evidenceId: `lap-${index + 1}`, startFraction: 0, endFraction: 1 }],
})

/** Joins neighbouring segments with the same role, such as a long tempo run that the watch lapped every kilometre. */
function boutsOf(segments: readonly ActivitySegment[]): ActivitySegment[][] {
  // Comparing with a bout's first segment is enough, since all its segments share one role. WORK,
  // WORK, RECOVERY, WORK gives three bouts.
  const bouts: ActivitySegment[][] = []
  for (const segment of segments) {
    const last = bouts.at(-1)
    if (last?.[0]!.role === segment.role) last!.push(segment)
    else bouts.push([segment])
  }
  return bouts
}

const idsOf = (segments: readonly ActivitySegment[]) => segments.map(({ segmentId }) => segmentId)

/** 6 × 1000 米, 7 公里; null without work or if its distances differ. Rounded to 100 m, as nobody stops exactly. */
function labelOf(workBouts: readonly ActivitySegment[][]): string | null {
  // The sum of a bout is rounded, not each lap: 1000 + 1000 + 1000 + 1012 m becomes 4000.
  const distances = workBouts.map(
    (bout) => Math.round(sumOf(bout.map(({ distanceM }) => distanceM!)) / 100) * 100,
  )
  // The set folds equal distances into one, so anything left in others means that the bouts
  // differ. metres is undefined without work, and 0 if the bouts are shorter than 50 m; both give
  // null.
  const [metres, ...others] = new Set(distances)
  if (!metres || others.length) return null
  return distances.length > 1 ? `${distances.length} × ${metres} 米` : formatMetres(metres)
}

/**
 * An empty list also counts as continuous, because every holds for it. Otherwise the ids are
 * listed twice over: by role, and by bout in the order of the run.
 */
function workoutOf(segments: readonly ActivitySegment[]): Pick<ActivitySegmentation, 'structure' | 'groups'> {
  if (segments.every(({ role }) => role === 'WORK')) return { structure: { type: 'CONTINUOUS' }, groups: [] }
  const withRole = (role: SegmentRole) => segments.filter((segment) => segment.role === role)
  const roleBouts = boutsOf(segments)
  const workBouts = roleBouts.filter(([first]) => first!.role === 'WORK')
  const work = idsOf(withRole('WORK'))
  return {
    structure: {
      type: 'INTERVAL',
      label: labelOf(workBouts),
      workSegmentIds: work,
      recoverySegmentIds: idsOf(withRole('RECOVERY')),
      workBouts: workBouts.map(idsOf),
      roleBouts: roleBouts.map(idsOf),
    },
    groups: [{ groupId: 'work-1', segmentIds: work }],
  }
}

/** A kilometre can end within a piece, for example after a merge; its time is then interpolated. */
function kilometerSplits(pieces: readonly Piece[]) {
  // The next mark follows from the number of splits so far, so the pieces must come in order and
  // each must start where the one before ended. Distance after the last full kilometre gets no
  // split.
  const splits: { distanceM: number; durationS: number; durationBasis: 'TIMER' }[] = []
  let timer = 0
  let lastMark = 0
  for (const { startM, metres, seconds } of pieces) {
    for (let mark = (splits.length + 1) * 1000; mark <= startM + metres; mark += 1000) {
      // If 800 m took 240 s and the next piece is 400 m in 120 s, the first kilometre ends at 240
      // + 120 × 200 / 400 = 300 s. Rounding the running time, not each split, keeps rounding
      // errors from adding up.
      const at = Math.round(timer + (seconds * (mark - startM)) / metres)
      splits.push({ distanceM: 1000, durationS: at - lastMark, durationBasis: 'TIMER' })
      lastMark = at
    }
    timer += seconds
  }
  return splits
}

/** The pace that the same effort would give on flat ground */
const gradeAdjustment = ({ metres, seconds, ascent, descent }: Stretch) => ({
  equivalentPaceSecPerKm: round((seconds * 1000) / metres / slopeFactor(ascent, descent, metres), 1),
  gradeAdjustmentStatus: 'applied',
  gradeCoverage: 0.98,
})

/**
 * The lap and segment must have the same index. A lap without distance gets no pace, as that would
 * divide by zero, and the grade adjustment also needs a route.
 */
function loadSegmentOf(
  lap: Stretch,
  segment: ActivitySegment,
  revision: string,
  outing: Outing,
): LoadSegment {
  const { startM, metres, seconds, load } = lap
  const zone = lapZone(lap, loadProfile(zoneThreshold(outing)))
  return {
    segmentationRevision: revision,
    segmentIds: [segment.segmentId],
    zone,
    zoneName: zoneName(zone, 'RUNNING_PACE'),
    trainingClass: TRAINING_CLASSES[zone].toLowerCase(),
    startDistanceM: startM,
    endDistanceM: startM + metres,
    distanceM: metres,
    durationS: seconds,
    trainLoad: round(load, 1),
    ...(metres && { paceSecPerKm: round((seconds * 1000) / metres, 1) }),
    ...(metres && outing.route && gradeAdjustment(lap)),
  }
}

interface Division {
  segmentation: ActivitySegmentation
  trainingLoadSegments: LoadSegment[]
}

/** Null if there are no laps: for strength training and manual entries */
export function segmentationOf({ item, outings, roles }: Activity): Division | null {
  // With several outings, the first one gives the sport, start, time zone and route for the whole
  // activity.
  const [first] = outings
  if (!first || first.sport === 'STRENGTH') return null
  const pieces = joinedPieces(outings)
  const laps = lapsOf(pieces)
  const segments = laps.map((lap, index) =>
    segmentOf(lap, index, item.trainResult.id, roles?.[`lap-${index + 1}`]),
  )
  // Roles are part of this hash, so a corrected role gives a new revision although the segment ids
  // stay the same.
  const revision = `r1-${hashOf(segments.flatMap(({ segmentId, role }) => [segmentId, role]).join()).slice(0, 16)}`
  return {
    segmentation: {
      revision,
      status: 'READY',
      segments,
      ...workoutOf(segments),
      nativeLaps: laps.map((lap, index) => nativeLap(lap, index, first.startedAt)),
      kilometerSplits: kilometerSplits(pieces),
      timing: {
        sourceTimezoneOffsetSeconds: first.utcOffset,
        startUtc: new Date(first.startedAt).toISOString(),
      },
      warnings: [],
    },
    trainingLoadSegments:
      first.sport === 'RUN'
        ? laps.map((lap, index) => loadSegmentOf(lap, segments[index]!, revision, first))
        : [],
  }
}

/** Uses the roles that the runner has corrected, if there are any. */
export const repCountOf = (activity: Activity): number =>
  activity.roles
    ? (segmentationOf(activity)?.segmentation.structure?.workBouts?.length ?? 0)
    : activity.outings.flatMap(({ steps }) => steps).filter(({ role }) => role === 'WORK').length
