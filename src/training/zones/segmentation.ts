import type { TrainResult } from '@/lib/api/records'
import { isRecord } from '@/lib/checks'

/** An activity's segments with their roles, as the service divides it, and the laps that the device recorded */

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
  /** If the runner chooses a role, it is stored under this key, and `roleOrigin` is USER. */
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
  /** Ids of the native laps from which the segment was derived */
  evidenceRefs?: string[] | null
  sourceRanges?: SourceRange[] | null
}

/** The workout that the service recognised. All lists contain ids of segments. */
export interface WorkoutStructure {
  type?: string | null
  label?: string | null
  workSegmentIds?: string[] | null
  recoverySegmentIds?: string[] | null
  /** One list for each rep */
  workBouts?: string[][] | null
  /** One list for each bout of any role, over the whole activity */
  roleBouts?: string[][] | null
}

export interface LapMetrics extends SegmentMetrics {
  startTime?: string | null
  /** The lap's end */
  timestamp?: string | null
  totalElapsedTimeSeconds?: number | null
  totalDistanceMeters?: number | null
  /** What the watch measured, if the lap's distance was corrected */
  originalDistanceMeters?: number | null
  /** LAP_DISTANCE_LINEAR: the lap's time was divided among the splits in proportion to their distance. */
  splitMethod?: string | null
  /** Kilometre splits of a corrected lap */
  correctedSplits?: LapMetrics[] | null
}

export interface NativeLap {
  evidenceId: string
  /** NONE unless the runner has corrected the lap */
  effectiveCorrection?: string | null
  metrics?: LapMetrics | null
}

interface KilometerSplit {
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

export type MaybeSegmentation = ActivitySegmentation | null | undefined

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

export function segmentationOf(activity: TrainResult | null | undefined): ActivitySegmentation | null {
  const stored = activity?.segmentation
  return isRecord(stored) ? stored : null
}

/** Null if the segmentation can't be used */
export function usableRevision(segmentation: MaybeSegmentation): string | null {
  return segmentation?.status === 'UNAVAILABLE' ? null : segmentation?.revision || null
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

/** The device's laps, or kilometre splits if it recorded none */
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
