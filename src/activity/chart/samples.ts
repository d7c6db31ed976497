import type { LoadSegment } from '@/lib/api/records'
import type { ActivityTrack, SampleSpan } from '@/training/track'

/** Finds samples in columns that never decrease, such as the seconds and the metres since the start. */

/** The first sample that has reached this value; `column.length` if none has */
export function firstSampleFrom(column: Float64Array, value: number): number {
  let low = 0
  let high = column.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (column[middle]! < value) low = middle + 1
    else high = middle
  }
  return low
}

/** Of two equally near samples, the earlier one */
export function nearestSample(column: Float64Array, value: number): number {
  const after = Math.min(firstSampleFrom(column, value), column.length - 1)
  return after > 0 && value - column[after - 1]! <= column[after]! - value ? after - 1 : after
}

/** The samples from one value to another, both included; null if there are none */
export function samplesBetween(column: Float64Array, start: number, end: number): SampleSpan | null {
  const from = firstSampleFrom(column, start)
  let to = firstSampleFrom(column, end)
  while (column[to] === end) to += 1
  return from < to ? { from, to: to - 1 } : null
}

/** The samples of each segment; null if it has none */
export const segmentSampleSpans = (
  { filledDistance }: ActivityTrack,
  segments: readonly LoadSegment[],
): (SampleSpan | null)[] =>
  segments.map(({ startDistanceM, endDistanceM }) =>
    samplesBetween(filledDistance, Number(startDistanceM), Number(endDistanceM)),
  )
