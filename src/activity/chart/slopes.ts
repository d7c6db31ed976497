import { medianOf } from '@/lib/checks'
import type { SampleSpan } from '@/training/track'

/** The climbs and descents of an activity that are long and steady enough to matter. */

export interface SlopeSpan extends SampleSpan {
  kind: 'climb' | 'descent'
  distanceM: number
  /** Negative for a descent, as the grade is */
  elevationGainM: number
  avgGradePct: number
}

export interface SlopeAnalysis {
  available: boolean
  unavailableReason?: 'not_enough_points' | 'no_distance' | 'too_noisy'
  spans: SlopeSpan[]
  longestClimb: SlopeSpan | null
  longestDescent: SlopeSpan | null
}

interface HeightProfile {
  /** Metres since the start, without gaps */
  filledDistance: Float64Array
  elevation: Float64Array
}

const MIN_SAMPLES = 20
const SMOOTHED_OVER_M = 30
/** Between samples that are closer than this, a grade would be mere chance. */
const NEAREST_NEIGHBOUR_M = 0.5
/** Grades in per cent. If the median is above `MAX_NOISE`, the elevations can't be trusted. */
const MAX_NOISE = 12
const STEEPEST_POINT = 40
const STEEPEST_SLOPE = 35
const BEGINS_AT = 2
const ENDS_UNDER = 0.5
const SHORTEST_SLOPE_M = 100
/** A map can only be coloured by grade if at least this share of the heights is known. */
export const MIN_ELEVATION_COVERAGE = 0.7

export const unavailableSlopeResult = (
  unavailableReason: SlopeAnalysis['unavailableReason'],
): SlopeAnalysis => ({
  available: false,
  unavailableReason,
  spans: [],
  longestClimb: null,
  longestDescent: null,
})

/** NaN where no height was recorded within half a window before or after */
export function movingAverageByDistance(
  { filledDistance, elevation }: HeightProfile,
  windowM: number,
): Float64Array {
  const smoothed = new Float64Array(filledDistance.length).fill(NaN)
  const reach = windowM / 2
  let [first, next, sum, known] = [0, 0, 0, 0]
  const count = (index: number, change: 1 | -1) => {
    if (Number.isNaN(elevation[index])) return
    sum += elevation[index]! * change
    known += change
  }
  for (let index = 0; index < filledDistance.length; index += 1) {
    while (next < filledDistance.length && filledDistance[next]! <= filledDistance[index]! + reach)
      count(next++, 1)
    while (filledDistance[first]! < filledDistance[index]! - reach) count(first++, -1)
    if (known) smoothed[index] = sum / known
  }
  return smoothed
}

/** From the previous sample, in per cent; NaN if the two are too close together, or a height is missing */
function gradesOf({ filledDistance, elevation }: HeightProfile): Float64Array {
  return elevation.map((height, index) => {
    const metres = filledDistance[index]! - filledDistance[index - 1]!
    return metres > NEAREST_NEIGHBOUR_M ? ((height - elevation[index - 1]!) / metres) * 100 : NaN
  })
}

/**
 * 1 while climbing, −1 while descending, else 0. A slope continues at grades that are too low to begin one, so that a
 * flatter stretch doesn't split it.
 */
function directionAfter(direction: number, grade: number): number {
  if (!(Math.abs(grade) <= STEEPEST_POINT)) return direction
  if (direction && grade * direction >= ENDS_UNDER) return direction
  const turns = direction ? grade * direction < -BEGINS_AT : Math.abs(grade) >= BEGINS_AT
  return turns ? Math.sign(grade) : 0
}

function slopeBetween(
  { filledDistance, elevation }: HeightProfile,
  from: number,
  to: number,
  direction: number,
): SlopeSpan[] {
  const distanceM = filledDistance[to]! - filledDistance[from]!
  const elevationGainM = elevation[to]! - elevation[from]!
  const avgGradePct = (elevationGainM / distanceM) * 100
  const counts =
    distanceM >= SHORTEST_SLOPE_M && elevationGainM * direction > 0 && Math.abs(avgGradePct) <= STEEPEST_SLOPE
  const kind = direction > 0 ? 'climb' : 'descent'
  return counts ? [{ kind, from, to, distanceM, elevationGainM, avgGradePct }] : []
}

const longestOf = (spans: readonly SlopeSpan[], kind: SlopeSpan['kind']) =>
  spans.reduce<SlopeSpan | null>(
    (longest, span) => (span.kind === kind && span.distanceM > (longest?.distanceM ?? 0) ? span : longest),
    null,
  )

const knownHeights = ({ elevation }: HeightProfile): number =>
  elevation.reduce((known, height) => known + (Number.isNaN(height) ? 0 : 1), 0)

/** The share of the samples whose height is known */
export const elevationCoverage = (track: HeightProfile): number =>
  knownHeights(track) / track.elevation.length

export function findSlopeSegments(track: HeightProfile | null | undefined): SlopeAnalysis {
  if (!track || knownHeights(track) < MIN_SAMPLES) return unavailableSlopeResult('not_enough_points')
  const { filledDistance } = track
  if (!(filledDistance.at(-1)! - filledDistance[0]! > 0)) return unavailableSlopeResult('no_distance')

  const profile = { filledDistance, elevation: movingAverageByDistance(track, SMOOTHED_OVER_M) }
  const grades = gradesOf(profile)
  const noise = medianOf(grades.filter((grade) => !Number.isNaN(grade)).map(Math.abs))
  if (noise !== null && noise > MAX_NOISE) return unavailableSlopeResult('too_noisy')

  const spans: SlopeSpan[] = []
  let [direction, from] = [0, 0]
  for (let index = 0; index <= filledDistance.length; index += 1) {
    const next = index < filledDistance.length ? directionAfter(direction, grades[index]!) : 0
    if (next === direction) continue
    if (direction) spans.push(...slopeBetween(profile, from, index - 1, direction))
    direction = next
    from = index
  }
  return {
    available: true,
    spans,
    longestClimb: longestOf(spans, 'climb'),
    longestDescent: longestOf(spans, 'descent'),
  }
}
