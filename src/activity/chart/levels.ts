import type { LoadSegment } from '@/lib/api/records'
import { timestampMillis } from '@/lib/time'
import { isAtLeastZero, positiveNumberOrNull } from '@/lib/checks'
import { lapPaceSecPerKm } from '@/training/zones/lap-pace'
import type { LapRecord } from '@/training/zones/segmentation'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import { nearestSample, segmentSampleSpans } from './samples'

/** What holds for a whole stretch: the pace of a lap, and the pace that a hilly one was worth on the level. */
export interface Level {
  span: SampleSpan
  secondsPerKm: number
}

/** The samples of each lap, null for one whose ends can't be told. Without clocks their durations are summed up. */
export function lapSpans(
  laps: readonly LapRecord[],
  { startedAt, seconds }: ActivityTrack,
): (SampleSpan | null)[] {
  const last = seconds.length - 1
  const secondOf = (timestamp: string | null | undefined) => {
    const second = timestamp ? (timestampMillis(timestamp) - startedAt) / 1000 : NaN
    return second > 0 && second < seconds[last]! ? second : null
  }
  let sum = 0
  let reached = 0
  const ends = laps.map((lap, place) => {
    sum += positiveNumberOrNull(lap.totalElapsedTimeSeconds ?? lap.totalTimerTimeSeconds) ?? 0
    if (place === laps.length - 1) return last
    const end = secondOf(laps[place + 1]!.startTime) ?? secondOf(lap.timestamp) ?? sum
    if (!(end > reached && end < seconds[last]!)) return null
    reached = end
    return nearestSample(seconds, end)
  })
  return ends.map((to, place) => {
    const from = place ? ends[place - 1]! : 0
    return from !== null && to !== null && from < to ? { from, to } : null
  })
}

export const lapLevels = (laps: readonly LapRecord[], track: ActivityTrack): Level[] =>
  lapSpans(laps, track).flatMap((span, place) => {
    const secondsPerKm = lapPaceSecPerKm(laps[place]!)
    return span && secondsPerKm ? { span, secondsPerKm } : []
  })

const LEAST_COVERAGE = 0.8

const goesBack = ({ distance, filledDistance }: ActivityTrack) =>
  distance.some((metres, place) => metres < filledDistance[place]!)

/** None at all where the way back and forth can't be told, and none for a stretch whose slopes are hardly known. */
export function equivalentPaceSeries(track: ActivityTrack, loads: readonly LoadSegment[]): Level[] {
  const stretches = loads.filter(
    ({ startDistanceM, endDistanceM }) =>
      isAtLeastZero(startDistanceM) && Number(endDistanceM) > startDistanceM,
  )
  const overlap = stretches.some(
    ({ startDistanceM }, place) =>
      place && Number(startDistanceM) < Number(stretches[place - 1]!.endDistanceM),
  )
  if (overlap || goesBack(track)) return []
  const spans = segmentSampleSpans(track, stretches)
  return stretches.flatMap((stretch, place) => {
    const span = spans[place]
    const coverage = Number(stretch.gradeCoverage)
    const isAdjusted =
      stretch.gradeAdjustmentStatus === 'applied' && coverage >= LEAST_COVERAGE && coverage <= 1
    const secondsPerKm = positiveNumberOrNull(stretch.equivalentPaceSecPerKm)
    return span && isAdjusted && secondsPerKm ? { span, secondsPerKm } : []
  })
}
