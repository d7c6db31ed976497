import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { lapDistanceMeters, lapPaceSecPerKm, recordedLapSeconds } from '@/training/zones/lap-pace'
import type { LapMetrics, LapRecord } from '@/training/zones/segmentation'
import type { RepBout } from '@/training/zones/reps'

/** The reps and recoveries of an interval session, each with its laps */

export interface LapRow {
  /** Among all laps, from 0 */
  lapIndex: number
  distanceM: number
  durationS: number
  paceSecPerKm: number | null
  avgHeartRate: number | null
  avgCadence: number | null
  /** From 1; only for the kilometres of a corrected lap, whose times are estimated */
  splitNumber?: number
}

export interface RepRow
  extends Omit<LapRow, 'lapIndex' | 'splitNumber'>, Pick<RepBout, 'fromIndex' | 'kind'> {
  /** From 1 */
  ordinal: number
  label: string
  children: LapRow[]
  /** Has several laps or kilometres to show */
  expandable: boolean
}

export const lapRow = (lap: LapMetrics, lapIndex: number): LapRow => ({
  lapIndex,
  distanceM: lapDistanceMeters(lap),
  durationS: recordedLapSeconds(lap) ?? 0,
  paceSecPerKm: lapPaceSecPerKm(lap),
  avgHeartRate: positiveNumberOrNull(lap.avgHeartRate),
  avgCadence: positiveNumberOrNull(lap.avgCadence),
})

function rowsOfLap(lap: LapMetrics, lapIndex: number): LapRow[] {
  const splits = (lap.splitMethod === 'LAP_DISTANCE_LINEAR' && lap.correctedSplits) || []
  if (!splits.length) return [lapRow(lap, lapIndex)]
  return splits.map((split, index) => ({ ...lapRow(split, lapIndex), splitNumber: index + 1 }))
}

const LIKE_DISTANCE = 0.08

/** The laps at the rep's indexes; none unless they add up to about the rep's distance */
function lapsInRange({ fromIndex, toIndex, distanceM }: RepBout, laps: readonly LapRecord[]): LapRow[] {
  if (toIndex >= laps.length) return []
  const within = laps.slice(fromIndex, toIndex + 1)
  const total = sumOf(within.map(lapDistanceMeters))
  if (!total || Math.abs(total - distanceM) > distanceM * LIKE_DISTANCE) return []
  return within.flatMap((lap, index) => rowsOfLap(lap, fromIndex + index))
}

/** The laps that make up a rep; a lap that belongs to it only in part doesn't count. */
export function repsForSegmentRange(rep: RepBout, laps: readonly LapRecord[]): LapRow[] {
  if (!rep.segmentId) return lapsInRange(rep, laps)
  return laps.flatMap((lap, index) => {
    if (!lap.evidenceId || !rep.evidenceRefs.includes(lap.evidenceId)) return []
    const ranges = rep.canonicalSourceRanges.filter(({ evidenceId }) => evidenceId === lap.evidenceId)
    const isWhole = ranges.every(({ startFraction, endFraction }) => startFraction === 0 && endFraction === 1)
    return ranges.length && isWhole ? [lapRow(lap, index)] : []
  })
}

export const repRows = (reps: readonly RepBout[], laps: readonly LapRecord[]): RepRow[] =>
  reps.map((rep, index) => {
    const children = repsForSegmentRange(rep, laps)
    const { fromIndex, kind, distanceM, durationS, paceSecPerKm, avgHeartRate, avgCadence } = rep
    return {
      fromIndex,
      kind,
      distanceM,
      durationS,
      paceSecPerKm,
      avgHeartRate,
      avgCadence,
      ordinal: index + 1,
      label: `${kind === 'work' ? '训练' : '恢复'} ${index + 1}`,
      children,
      expandable: children.length > 1,
    }
  })

export interface RepSummary {
  count: number
  distanceM: number
  durationS: number
  avgPaceSecPerKm: number | null
  bestPaceSecPerKm: number | null
  avgHeartRate: number | null
}

/** The average pace is total time over total distance; the average heart rate is weighted by time. */
export function summarizeReps(reps: readonly RepBout[]): RepSummary {
  const distanceM = sumOf(reps.map((rep) => rep.distanceM))
  const durationS = sumOf(reps.map((rep) => rep.durationS))
  const paces = reps.flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  const measured = reps.filter(({ avgHeartRate }) => avgHeartRate !== null)
  const measuredS = sumOf(measured.map((rep) => rep.durationS))
  return {
    count: reps.length,
    distanceM,
    durationS,
    avgPaceSecPerKm: distanceM ? (durationS * 1000) / distanceM : null,
    bestPaceSecPerKm: paces.length ? Math.min(...paces) : null,
    avgHeartRate: measuredS
      ? sumOf(measured.map((rep) => rep.avgHeartRate! * rep.durationS)) / measuredS
      : null,
  }
}
