/*
 * Finds the reps and recoveries of an interval session and groups similar reps.
 * `buildRepStructure` turns the work and recovery segments into bouts, then follows the workout
 * structure if there is one, and otherwise the segment groups. Where the structure lists several
 * segments for one bout, they are merged into one with summed distance and time. The resulting
 * reps can be handed to `groupRepsByDistance`, which summarises each group. Paces are in seconds
 * per kilometre, so a lower number is faster.
 */
import { isAtLeastZero, meanOf, medianOf, positiveNumberOrNull, sumOf } from '@/lib/checks'
import {
  usableRevision,
  type ActivitySegmentation,
  type MaybeSegmentation,
  type SourceRange,
  type WorkoutStructure,
} from './segmentation'

/** The reps and recoveries of an interval session. */

export interface RepBout {
  kind: 'work' | 'recovery'
  /** Indexes of the bout's first and last segment */
  fromIndex: number
  toIndex: number
  segmentId?: string
  /** Only if the bout has several segments */
  segmentIds?: string[]
  segmentationRevision?: string
  groupIds: string[]
  evidenceRefs: string[]
  canonicalSourceRanges: SourceRange[]
  distanceM: number
  durationS: number
  paceSecPerKm: number | null
  avgHeartRate: number | null
  avgCadence: number | null
}

export interface RepStructure {
  structured: boolean
  /**
   * "insufficient-data" stands for a segmentation that can't be used and also for a workout that
   * is neither continuous nor an interval session. In the second case `segments` is still filled.
   */
  reason: 'insufficient-data' | 'continuous' | 'structured'
  /** Work and recovery, in the order of the activity */
  segments: RepBout[]
  reps: RepBout[]
  repRecoveries: RepBout[]
  referencePaceSecPerKm: null
  status: string | null
  revision: string | null
  workout?: WorkoutStructure
}

export interface RepGroup {
  distanceM: number
  count: number
  segments: RepBout[]
  avgPaceSecPerKm: number | null
  bestPaceSecPerKm: number | null
  avgHeartRate: number | null
}

/**
 * Null if either value is missing or not positive. 90 s over 300 m give 90 * 1000 / 300 = 300.
 */
export const paceOf = (durationS: unknown, distanceM: unknown): number | null => {
  const duration = positiveNumberOrNull(durationS)
  const distance = positiveNumberOrNull(distanceM)
  return duration && distance && (duration * 1000) / distance
}

type Measure = 'avgHeartRate' | 'avgCadence'

/** Weighted by duration; parts without a value don't count. */
export function meanOverTime<Part extends Record<Measure | 'durationS', number | null>>(
  parts: readonly Part[],
  measure: Measure,
): number | null {
  // Unmeasured parts are left out of the duration too, or they would pull the mean down. 150 for
  // 60 s and 170 for 180 s give (9000 + 30600) / 240 = 165.
  const measured = parts.filter((part) => part[measure] !== null)
  const duration = sumOf(measured.map((part) => part.durationS ?? 0))
  return duration > 0
    ? sumOf(measured.map((part) => part[measure]! * (part.durationS ?? 0))) / duration
    : null
}

function segmentBouts(segmentation: ActivitySegmentation, segmentationRevision: string): RepBout[] {
  const groupsById = new Map<string, string[]>()
  for (const { groupId, segmentIds } of segmentation.groups ?? []) {
    // The set keeps a group from being entered twice for a segment that it lists twice.
    for (const id of new Set(segmentIds)) groupsById.set(id, [...(groupsById.get(id) ?? []), groupId])
  }
  return (segmentation.segments ?? []).flatMap((segment, index): RepBout[] => {
    const { segmentId, role, distanceM, durationS, metrics } = segment
    // Skipped segments still count in `index`, so `fromIndex` and `toIndex` are positions in the
    // full segment list, not among the bouts.
    if (role !== 'WORK' && role !== 'RECOVERY') return []
    // Zero is allowed: a recovery spent standing has 0 m and stays in the list, only without a
    // pace.
    if (!isAtLeastZero(distanceM) || !isAtLeastZero(durationS)) return []
    return [
      {
        kind: role === 'WORK' ? 'work' : 'recovery',
        fromIndex: index,
        toIndex: index,
        segmentId,
        segmentationRevision,
        groupIds: groupsById.get(segmentId) ?? [],
        evidenceRefs: segment.evidenceRefs ?? [],
        canonicalSourceRanges: segment.sourceRanges ?? [],
        distanceM,
        durationS,
        paceSecPerKm: paceOf(durationS, distanceM),
        avgHeartRate: metrics?.avgHeartRate ?? null,
        avgCadence: positiveNumberOrNull(metrics?.avgCadence),
      },
    ]
  })
}

/**
 * Needs at least one bout, in the order of the activity, since the first and last give the range.
 * Kind, `segmentId` and revision come from the first. Only groups that contain every member are
 * kept, and the pace is worked out anew from the sums.
 */
function mergeBouts(bouts: readonly RepBout[]): RepBout {
  const [first, ...others] = bouts as [RepBout, ...RepBout[]]
  if (!others.length) return first
  const distanceM = sumOf(bouts.map((bout) => bout.distanceM))
  const durationS = sumOf(bouts.map((bout) => bout.durationS))
  return {
    ...first,
    segmentIds: bouts.map((bout) => bout.segmentId!),
    groupIds: first.groupIds.filter((id) => others.every((bout) => bout.groupIds.includes(id))),
    evidenceRefs: [...new Set(bouts.flatMap((bout) => bout.evidenceRefs))],
    canonicalSourceRanges: bouts.flatMap((bout) => bout.canonicalSourceRanges),
    toIndex: others[others.length - 1]!.toIndex,
    distanceM,
    durationS,
    paceSecPerKm: paceOf(durationS, distanceM),
    avgHeartRate: meanOverTime(bouts, 'avgHeartRate'),
    avgCadence: meanOverTime(bouts, 'avgCadence'),
  }
}

export const isContinuousStructure = (segmentation: MaybeSegmentation): boolean =>
  segmentation?.structure?.type === 'CONTINUOUS'

/** The segments of each recovery. */
export function recoveryBoutIds(structure: WorkoutStructure | null | undefined): string[][] {
  const recoveries = structure?.recoverySegmentIds ?? []
  if (!structure?.roleBouts?.length) return recoveries.map((id) => [id])
  const starts = new Set(recoveries)
  // A role bout is a recovery if its first segment is one. With the recoveries b and c and the
  // role bouts [a] and [b, c], the result is the single list [b, c].
  return structure.roleBouts.filter(([first]) => first !== undefined && starts.has(first))
}

function workoutBouts(
  workout: WorkoutStructure,
  bouts: RepBout[],
): Pick<RepStructure, 'segments' | 'reps' | 'repRecoveries'> {
  const boutsById = new Map(bouts.map((bout) => [bout.segmentId, bout]))
  /** One bout for each list. A list is left out if one of its segments has no bout. */
  const resolve = (lists: readonly string[][]): RepBout[] =>
    lists.flatMap((ids) => {
      // Unknown ids vanish here, which makes `members` shorter than `ids`. The next line then
      // drops the list, since a partly merged bout would have too little distance and time.
      const members = ids.flatMap((id) => boutsById.get(id) ?? [])
      return members.length && members.length === ids.length ? [mergeBouts(members)] : []
    })

  const workIds = new Set([...(workout.workSegmentIds ?? []), ...(workout.workBouts ?? []).flat()])
  const isWork = (bout: RepBout) => workIds.has(bout.segmentId!)
  // Lists of work segments take precedence because they can join several segments into one rep.
  // Without them each work bout named by the structure is a rep of its own.
  const reps = workout.workBouts?.length
    ? resolve(workout.workBouts)
    : bouts.filter((bout) => bout.kind === 'work' && isWork(bout))
  const repRecoveries = resolve(recoveryBoutIds(workout))
  if (workout.roleBouts?.length) return { segments: resolve(workout.roleBouts), reps, repRecoveries }
  if (!workout.workBouts?.length) return { segments: bouts, reps, repRecoveries }
  // The single work bouts make way for the merged reps. Those are appended at the end, so sorting
  // by the first index restores the order of the activity.
  const segments = [...bouts.filter((bout) => !isWork(bout)), ...reps].sort(
    (a, b) => a.fromIndex - b.fromIndex,
  )
  return { segments, reps, repRecoveries }
}

/** Finds an interval session's reps and recoveries; none if `canBeStructured` is false, as for a ride's details. */
export function buildRepStructure(segmentation: MaybeSegmentation, canBeStructured = true): RepStructure {
  const revision = usableRevision(segmentation)
  const unstructured: RepStructure = {
    structured: false,
    reason: 'continuous',
    segments: [],
    reps: [],
    repRecoveries: [],
    referencePaceSecPerKm: null,
    status: segmentation?.status ?? null,
    revision: segmentation?.revision ?? null,
  }
  if (!segmentation || !revision)
    return { ...unstructured, reason: 'insufficient-data', status: 'UNAVAILABLE' }
  if (!canBeStructured) return unstructured

  const workout = segmentation.structure
  // Returns before any bouts are built, so a continuous run has empty `segments`.
  if (workout && isContinuousStructure(segmentation)) return { ...unstructured, workout }

  const bouts = segmentBouts(segmentation, revision)
  if (workout) {
    if (workout.type !== 'INTERVAL')
      return { ...unstructured, reason: 'insufficient-data', segments: bouts, workout }
    return {
      ...unstructured,
      structured: true,
      reason: 'structured',
      ...workoutBouts(workout, bouts),
      workout,
    }
  }

  const work = bouts.filter((bout) => bout.kind === 'work')
  // Without a workout structure, groups are the only sign of intervals. One grouped work bout is
  // enough, and then all work bouts count as reps, grouped or not.
  if (!work.some((bout) => bout.groupIds.length)) return { ...unstructured, segments: bouts }
  const repRecoveries = bouts.filter((bout) => bout.kind === 'recovery')
  return {
    ...unstructured,
    structured: true,
    reason: 'structured',
    segments: bouts,
    reps: work,
    repRecoveries,
  }
}

/**
 * Reps without a pace are passed over; null if none has one.
 */
const bestPaceOf = (reps: readonly RepBout[]): number | null =>
  reps.reduce<number | null>(
    (best, { paceSecPerKm: pace }) => (pace && (!best || pace < best) ? pace : best),
    null,
  )

/**
 * The share of a group's median distance by which a rep may differ and still join it.
 */
const LIKE_DISTANCE = 0.08

function groupsByLikeDistance(reps: readonly RepBout[]): RepBout[][] {
  const groups: RepBout[][] = []
  // Sorted by distance, a rep needs comparing only with the latest group. After 400 m, a rep of
  // 410 m is within 32 m and joins; the median is then 405, and 800 m starts a new group. The
  // filter makes a new array, so the caller's order is untouched.
  for (const rep of reps.filter(({ distanceM }) => distanceM > 0).sort((a, b) => a.distanceM - b.distanceM)) {
    const last = groups[groups.length - 1]
    const median = medianOf(last?.map(({ distanceM }) => distanceM) ?? [])
    if (last && median && Math.abs(rep.distanceM - median) <= median * LIKE_DISTANCE) last.push(rep)
    else groups.push([rep])
  }
  return groups
}

/** Groups similar reps: as the service did, or by distance if they have no `segmentId`. */
export function groupRepsByDistance(reps: readonly RepBout[]): RepGroup[] {
  // One rep with an id is enough to use the service's groups. A rep in two groups then appears in
  // both, and one without a group in none.
  const areSegments = reps.some((rep) => rep.segmentId)
  const groups = areSegments
    ? [...new Set(reps.flatMap((rep) => rep.groupIds))].map((id) =>
        reps.filter((rep) => rep.groupIds.includes(id)),
      )
    : groupsByLikeDistance(reps)
  // Reps from segments get a pace from total time over total distance, so longer reps weigh more.
  // The others get the plain mean of their paces.
  return groups.map((segments) => ({
    distanceM: medianOf(segments.map((rep) => rep.distanceM)) ?? 0,
    count: segments.length,
    segments,
    avgPaceSecPerKm: areSegments
      ? paceOf(sumOf(segments.map((rep) => rep.durationS)), sumOf(segments.map((rep) => rep.distanceM)))
      : meanOf(segments.map((rep) => rep.paceSecPerKm)),
    bestPaceSecPerKm: bestPaceOf(segments),
    avgHeartRate: areSegments
      ? meanOverTime(segments, 'avgHeartRate')
      : meanOf(segments.map((rep) => rep.avgHeartRate)),
  }))
}
