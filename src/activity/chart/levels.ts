import type { LoadSegment } from '@/lib/api/records'
import { timestampMillis } from '@/lib/time'
import { isAtLeastZero, positiveNumberOrNull } from '@/lib/checks'
import { lapPaceSecPerKm } from '@/training/zones/lap-pace'
import type { LapRecord } from '@/training/zones/segmentation'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import { nearestSample, segmentSampleSpans } from './samples'

/** The average pace of a lap, or the grade-adjusted pace of a stretch */
export interface StretchPace {
  span: SampleSpan
  secondsPerKm: number
}

/** The samples of each lap; null if they can't be determined. If laps have no times, their durations are added up. */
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
  const ends = laps.map((lap, index) => {
    sum += positiveNumberOrNull(lap.totalElapsedTimeSeconds ?? lap.totalTimerTimeSeconds) ?? 0
    if (index === laps.length - 1) return last
    const end = secondOf(laps[index + 1]!.startTime) ?? secondOf(lap.timestamp) ?? sum
    if (!(end > reached && end < seconds[last]!)) return null
    reached = end
    return nearestSample(seconds, end)
  })
  return ends.map((to, index) => {
    const from = index ? ends[index - 1]! : 0
    return from !== null && to !== null && from < to ? { from, to } : null
  })
}

export const lapLevels = (laps: readonly LapRecord[], track: ActivityTrack): StretchPace[] =>
  lapSpans(laps, track).flatMap((span, index) => {
    const secondsPerKm = lapPaceSecPerKm(laps[index]!)
    return span && secondsPerKm ? { span, secondsPerKm } : []
  })

const MIN_COVERAGE = 0.8

const goesBack = ({ distance, filledDistance }: ActivityTrack) =>
  distance.some((metres, index) => metres < filledDistance[index]!)

/**
 * The grade-adjusted pace of each stretch whose slopes are known well enough. Empty if stretches overlap or the
 * distance goes backwards, because then it isn't certain where the stretches are.
 */
export function equivalentPaceSeries(track: ActivityTrack, loads: readonly LoadSegment[]): StretchPace[] {
  const stretches = loads.filter(
    ({ startDistanceM, endDistanceM }) =>
      isAtLeastZero(startDistanceM) && Number(endDistanceM) > startDistanceM,
  )
  const overlap = stretches.some(
    ({ startDistanceM }, index) =>
      index && Number(startDistanceM) < Number(stretches[index - 1]!.endDistanceM),
  )
  if (overlap || goesBack(track)) return []
  const spans = segmentSampleSpans(track, stretches)
  return stretches.flatMap((stretch, index) => {
    const span = spans[index]
    const coverage = Number(stretch.gradeCoverage)
    const isAdjusted =
      stretch.gradeAdjustmentStatus === 'applied' && coverage >= MIN_COVERAGE && coverage <= 1
    const secondsPerKm = positiveNumberOrNull(stretch.equivalentPaceSecPerKm)
    return span && isAdjusted && secondsPerKm ? { span, secondsPerKm } : []
  })
}
