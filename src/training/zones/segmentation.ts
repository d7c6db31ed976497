import { type IntensityZone, type LoadSegment, type TrainResult, type TrainSample } from '@/lib/api/records'
import { isRecord } from '@/lib/checks'
import {
  intensityColor,
  intensityColoursUsable,
  paceZoneOf,
  zoneIntensityClass,
  type IntensityClass,
  type LoadProfile,
} from './anchors'
import { isAtLeastZero, positiveNumberOrNull, sumOf } from '@/lib/checks'

/** How the service divides an activity: segments with roles, groups of like work, and the device's own laps. */

export type SegmentRole = 'WARMUP' | 'WORK' | 'RECOVERY' | 'COOLDOWN'

export interface SourceRange {
  evidenceId: string
  startFraction: number
  endFraction: number
}

export interface SegmentMetrics {
  avgHeartRate?: number | null
  avgCadence?: number | null
}

export interface ActivitySegment {
  segmentId: string
  role?: SegmentRole | null
  /** The role as the runner may change it: `roleOrigin` is USER afterwards, `automaticRole` what it was. */
  roleKey?: string | null
  roleOrigin?: string | null
  automaticRole?: SegmentRole | null
  roleProbabilities?: Partial<Record<SegmentRole, number>> | null
  distanceM?: number | null
  durationS?: number | null
  /** Metres from the start */
  distanceStartM?: number | null
  distanceEndM?: number | null
  /** Seconds from the start of the first lap */
  elapsedStartS?: number | null
  elapsedEndS?: number | null
  metrics?: SegmentMetrics | null
  /** The native laps that it was derived from */
  evidenceRefs?: string[] | null
  sourceRanges?: SourceRange[] | null
}

/** The workout that the service recognised; every list names segments. */
export interface WorkoutStructure {
  type?: string | null
  label?: string | null
  workSegmentIds?: string[] | null
  recoverySegmentIds?: string[] | null
  /** One list a rep */
  workBouts?: string[][] | null
  /** One list a bout of any role, over the whole activity */
  roleBouts?: string[][] | null
}

export interface LapMetrics extends SegmentMetrics {
  startTime?: string | null
  /** The lap's end */
  timestamp?: string | null
  totalElapsedTimeSeconds?: number | null
  totalDistanceMeters?: number | null
  /** What the watch measured, once the lap was given its true distance */
  originalDistanceMeters?: number | null
  /** LAP_DISTANCE_LINEAR: the splits share the lap's time by their distance. */
  splitMethod?: string | null
  /** The kilometres of a corrected lap */
  correctedSplits?: LapMetrics[] | null
}

export interface NativeLap {
  evidenceId: string
  /** NONE as long as the runner has not corrected the lap */
  effectiveCorrection?: string | null
  metrics?: LapMetrics | null
}

export interface KilometerSplit {
  distanceM?: number | null
  durationS?: number | null
  durationBasis?: 'TIMER' | 'ELAPSED' | 'REPORTED' | null
  metrics?: SegmentMetrics | null
}

export interface ActivitySegmentation {
  revision?: string | null
  status?: string | null
  segments?: ActivitySegment[] | null
  groups?: { groupId: string; segmentIds?: string[] | null }[] | null
  structure?: WorkoutStructure | null
  nativeLaps?: NativeLap[] | null
  kilometerSplits?: KilometerSplit[] | null
  timing?: { sourceTimezoneOffsetSeconds?: number | null; startUtc?: string | null } | null
  warnings?: string[] | null
}

type MaybeSegmentation = ActivitySegmentation | null | undefined

/** Anything that names segments of one revision: a lap, a bout or a single segment. */
export interface SegmentSpan {
  segmentationRevision?: string | null
  segmentIds?: readonly string[] | null
  segmentId?: string | null
}

export interface LapRecord extends LapMetrics {
  evidenceId?: string
  segmentationRevision: string
  segmentIds: string[]
  totalTimerTimeSeconds?: number | null
  reportedDurationSeconds?: number | null
}

export interface LapIntensity {
  zone: IntensityZone | null
  label: string
  intensity: IntensityClass
}

export interface RepBout {
  kind: 'work' | 'recovery'
  /** Places of its first and last segment */
  fromIndex: number
  toIndex: number
  segmentId?: string
  /** Of a bout of several segments */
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
  reason: 'insufficient-data' | 'continuous' | 'structured'
  /** Every bout, in the order of the activity */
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

export function segmentationOf(activity: TrainResult | null | undefined): ActivitySegmentation | null {
  const stored = activity?.segmentation
  return isRecord(stored) ? stored : null
}

/** Its revision, which a usable segmentation always has. */
function usableRevision(segmentation: MaybeSegmentation): string | null {
  return segmentation?.status === 'UNAVAILABLE' ? null : segmentation?.revision || null
}

// ---- Zones of laps ----

export const revisionOf = (load: LoadSegment) => load.segmentationRevision ?? load.segmentation_revision
export const segmentIdsOf = (load: LoadSegment) => load.segmentIds ?? load.segment_ids ?? []

const CANONICAL_ID = /^seg-[0-9a-f]{64}$/

export function matchSegmentationRevision(
  segmentation: MaybeSegmentation,
  loadSegments: readonly LoadSegment[] | null | undefined,
): LoadSegment[] {
  const revision = usableRevision(segmentation)
  if (!revision || !loadSegments?.length) return []
  const current = loadSegments.filter((load) => revisionOf(load) === revision)
  if (current.length) return current
  // A canonical id says what it covers, so an older revision still holds where its segments are unchanged.
  const known = new Set(
    segmentation?.segments?.map((segment) => segment.segmentId).filter((id) => CANONICAL_ID.test(id)),
  )
  return loadSegments.filter((load) => {
    const ids = segmentIdsOf(load)
    return revisionOf(load) && ids.length > 0 && ids.every((id) => known.has(id))
  })
}

function agree(loads: readonly LoadSegment[]): boolean {
  const [first, ...others] = loads
  return others.every(
    (load) =>
      revisionOf(load) === revisionOf(first!) &&
      load.zone === first!.zone &&
      load.trainingClass === first!.trainingClass,
  )
}

/** For each lap the load segment that gives its zone: only where all that cover it agree. */
export function segmentZonesFor(
  laps: readonly SegmentSpan[],
  loadSegments: readonly LoadSegment[] | null | undefined,
  segmentation?: MaybeSegmentation,
): (LoadSegment | null)[] {
  const candidates = segmentation
    ? matchSegmentationRevision(segmentation, loadSegments)
    : (loadSegments ?? [])
  const loadsById = new Map<string, LoadSegment[]>()
  for (const load of candidates) {
    for (const id of segmentIdsOf(load)) {
      const loads = loadsById.get(id)
      if (loads) loads.push(load)
      else loadsById.set(id, [load])
    }
  }

  return laps.map((lap) => {
    const revision = lap.segmentationRevision
    const ids = lap.segmentIds ?? (lap.segmentId ? [lap.segmentId] : [])
    if (!ids.length || !revision || (segmentation && revision !== segmentation.revision)) return null
    const covering = ids.map((id) => {
      const loads = loadsById.get(id) ?? []
      return segmentation ? loads : loads.filter((load) => revisionOf(load) === revision)
    })
    if (covering.some((loads) => !loads.length)) return null
    const loads = covering.flat()
    return agree(loads) ? loads[0]! : null
  })
}

export function lapIntensities(
  laps: readonly SegmentSpan[],
  loadSegments: readonly LoadSegment[] | null | undefined,
  segmentation?: MaybeSegmentation,
): (LapIntensity | null)[] {
  return segmentZonesFor(laps, loadSegments, segmentation).map(
    (load) =>
      load && {
        zone: load.zone ?? null,
        label: load.trainingClassName || load.zoneName || '强度未知',
        intensity: zoneIntensityClass(load.zone, load.trainingClass),
      },
  )
}

// ---- Laps ----

const DURATION_FIELDS = {
  TIMER: 'totalTimerTimeSeconds',
  ELAPSED: 'totalElapsedTimeSeconds',
  REPORTED: 'reportedDurationSeconds',
} as const

function splitLap(split: KilometerSplit, segmentationRevision: string): LapRecord {
  const lap: LapRecord = { segmentationRevision, segmentIds: [] }
  const durationField = split.durationBasis && DURATION_FIELDS[split.durationBasis]
  if (split.distanceM != null) lap.totalDistanceMeters = split.distanceM
  if (durationField && split.durationS != null) lap[durationField] = split.durationS
  if (split.metrics?.avgHeartRate != null) lap.avgHeartRate = split.metrics.avgHeartRate
  return lap
}

/** The device's laps, or kilometre splits where it took none. */
export function segmentationLaps(segmentation: MaybeSegmentation): LapRecord[] {
  const revision = usableRevision(segmentation)
  if (!revision) return []
  if (!segmentation?.nativeLaps?.length) {
    return (segmentation?.kilometerSplits ?? []).map((split) => splitLap(split, revision))
  }
  const idsByEvidence = new Map<string, string[]>()
  for (const { segmentId, evidenceRefs } of segmentation.segments ?? []) {
    for (const evidenceId of new Set(evidenceRefs)) {
      const ids = idsByEvidence.get(evidenceId)
      if (ids) ids.push(segmentId)
      else idsByEvidence.set(evidenceId, [segmentId])
    }
  }
  return segmentation.nativeLaps.map(({ evidenceId, metrics }) => ({
    ...metrics,
    evidenceId,
    segmentationRevision: revision,
    segmentIds: idsByEvidence.get(evidenceId) ?? [],
  }))
}

// ---- Reps ----

export const paceOf = (durationS: unknown, distanceM: unknown): number | null => {
  const duration = positiveNumberOrNull(durationS)
  const distance = positiveNumberOrNull(distanceM)
  return duration && distance && (duration * 1000) / distance
}

type Measure = 'avgHeartRate' | 'avgCadence'

/** The mean over time of what the parts of a run measured; those without it don't count. */
export function meanOverTime<Part extends Record<Measure | 'durationS', number | null>>(
  parts: readonly Part[],
  measure: Measure,
): number | null {
  const measured = parts.filter((part) => part[measure] !== null)
  const duration = sumOf(measured.map((part) => part.durationS ?? 0))
  return duration > 0
    ? sumOf(measured.map((part) => part[measure]! * (part.durationS ?? 0))) / duration
    : null
}

function segmentBouts(segmentation: ActivitySegmentation, segmentationRevision: string): RepBout[] {
  const groupsById = new Map<string, string[]>()
  for (const { groupId, segmentIds } of segmentation.groups ?? []) {
    for (const id of new Set(segmentIds)) groupsById.set(id, [...(groupsById.get(id) ?? []), groupId])
  }
  return (segmentation.segments ?? []).flatMap((segment, index): RepBout[] => {
    const { segmentId, role, distanceM, durationS, metrics } = segment
    if (role !== 'WORK' && role !== 'RECOVERY') return []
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
  return structure.roleBouts.filter(([first]) => first !== undefined && starts.has(first))
}

function workoutBouts(
  workout: WorkoutStructure,
  bouts: RepBout[],
): Pick<RepStructure, 'segments' | 'reps' | 'repRecoveries'> {
  const boutsById = new Map(bouts.map((bout) => [bout.segmentId, bout]))
  /** One bout a list; a list with a segment that makes no bout is left out whole. */
  const resolve = (lists: readonly string[][]): RepBout[] =>
    lists.flatMap((ids) => {
      const members = ids.flatMap((id) => boutsById.get(id) ?? [])
      return members.length && members.length === ids.length ? [mergeBouts(members)] : []
    })

  const workIds = new Set([...(workout.workSegmentIds ?? []), ...(workout.workBouts ?? []).flat()])
  const isWork = (bout: RepBout) => workIds.has(bout.segmentId!)
  const reps = workout.workBouts?.length
    ? resolve(workout.workBouts)
    : bouts.filter((bout) => bout.kind === 'work' && isWork(bout))
  const repRecoveries = resolve(recoveryBoutIds(workout))
  if (workout.roleBouts?.length) return { segments: resolve(workout.roleBouts), reps, repRecoveries }
  if (!workout.workBouts?.length) return { segments: bouts, reps, repRecoveries }
  const segments = [...bouts.filter((bout) => !isWork(bout)), ...reps].sort(
    (a, b) => a.fromIndex - b.fromIndex,
  )
  return { segments, reps, repRecoveries }
}

/** The reps and recoveries of an interval session. Where structure can't be told (rides), everything is continuous. */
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

export function medianOf(values: readonly number[]): number | null {
  if (!values.length) return null
  const sorted = [...values].sort((a, b) => a - b)
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

const meanOf = (values: readonly (number | null)[]): number | null => {
  const known = values.filter((value) => value !== null)
  return known.length ? sumOf(known) / known.length : null
}

const bestPaceOf = (reps: readonly RepBout[]): number | null =>
  reps.reduce<number | null>(
    (best, { paceSecPerKm: pace }) => (pace && (!best || pace < best) ? pace : best),
    null,
  )

const LIKE_DISTANCE = 0.08

function groupsByLikeDistance(reps: readonly RepBout[]): RepBout[][] {
  const groups: RepBout[][] = []
  for (const rep of reps.filter(({ distanceM }) => distanceM > 0).sort((a, b) => a.distanceM - b.distanceM)) {
    const last = groups[groups.length - 1]
    const median = medianOf(last?.map(({ distanceM }) => distanceM) ?? [])
    if (last && median && Math.abs(rep.distanceM - median) <= median * LIKE_DISTANCE) last.push(rep)
    else groups.push([rep])
  }
  return groups
}

/** Like reps together: as the service grouped them, or, for reps without segments, by distance. */
export function groupRepsByDistance(reps: readonly RepBout[]): RepGroup[] {
  const areSegments = reps.some((rep) => rep.segmentId)
  const groups = areSegments
    ? [...new Set(reps.flatMap((rep) => rep.groupIds))].map((id) =>
        reps.filter((rep) => rep.groupIds.includes(id)),
      )
    : groupsByLikeDistance(reps)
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

// ---- Colours ----

/** For segments of runners whose anchors say nothing yet. */
export const SEGMENT_ROLE_COLORS: Record<SegmentRole, string> = {
  WARMUP: '#c4b500',
  WORK: '#d44848',
  RECOVERY: '#248b55',
  COOLDOWN: '#3982d6',
}

type MeasuredSegment = Pick<ActivitySegment, 'distanceM' | 'durationS'>

const segmentPaceIntensity = (
  segment: MeasuredSegment,
  profile: LoadProfile | null | undefined,
): IntensityClass => zoneIntensityClass(paceZoneOf(paceOf(segment.durationS, segment.distanceM), profile))

/** By intensity where the anchors allow it (null: it is known to have none), else by role. */
export function segmentRoleColor(
  role: string | null | undefined,
  segment: MeasuredSegment,
  profile: LoadProfile | null | undefined,
  intensity?: IntensityClass | null,
): string {
  if (intensityColoursUsable(profile)) {
    const shown = intensity === undefined ? segmentPaceIntensity(segment, profile) : intensity
    if (shown && shown !== 'unknown') return intensityColor(shown)
  }
  return SEGMENT_ROLE_COLORS[role as SegmentRole] ?? intensityColor('unknown')
}

/** The roles that the segment could have instead, the likeliest first. */
export function segmentRoleChoices(
  segment: ActivitySegment,
  profile: LoadProfile | null | undefined,
): { role: SegmentRole; color: string }[] {
  const paceColor = intensityColoursUsable(profile) && intensityColor(segmentPaceIntensity(segment, profile))
  const likelihood = (role: SegmentRole) => {
    const probability = segment.roleProbabilities?.[role]
    return isAtLeastZero(probability) && probability <= 1 ? probability : -1
  }
  return (Object.keys(SEGMENT_ROLE_COLORS) as SegmentRole[])
    .filter((role) => role !== segment.role)
    .sort((a, b) => likelihood(b) - likelihood(a))
    .map((role) => ({ role, color: paceColor || SEGMENT_ROLE_COLORS[role] }))
}

// ---- Track ----

/** A route needs two different places. */
export const MIN_TRACK_POINTS = 2

/** Devices without a fix write 0, 0. */
export function isUsableTrackPosition(sample: TrainSample): boolean {
  const { positionLatitude: latitude, positionLongitude: longitude } = sample
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return false
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && (latitude !== 0 || longitude !== 0)
}
