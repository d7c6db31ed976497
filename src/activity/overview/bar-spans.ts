/*
 * Maps the overview's bars back to ranges of track samples, by segment for reps and by split for
 * kilometres, and compares such ranges.
 */
import type { ActivitySegmentation } from '@/training/zones/segmentation'
import type { RepBout } from '@/training/zones/reps'
import { samplesBetween } from '../chart/samples'
import type { KmBar } from '../model/km-bars'
import type { KmSplit } from '../model/km-splits'
import type { ActivityTrack, SampleSpan } from '@/training/track'

/** Which samples of the track the overview's bars stand for */

export function spanOfRep(
  { fromIndex, toIndex }: Pick<RepBout, 'fromIndex' | 'toIndex'>,
  { segments = [] }: ActivitySegmentation,
  { seconds, filledDistance }: ActivityTrack,
): SampleSpan | null {
  // A missing segment or bound is passed on as NaN. Elapsed time is tried first, and distance only
  // if that finds no samples.
  const [first, last] = [segments?.[fromIndex], segments?.[toIndex]]
  return (
    samplesBetween(seconds, first?.elapsedStartS ?? NaN, last?.elapsedEndS ?? NaN) ??
    samplesBetween(filledDistance, first?.distanceStartM ?? NaN, last?.distanceEndM ?? NaN)
  )
}

/**
 * Kilometres count from 1: a bar for 3 to 5 takes splits 2 to 4.
 */
export const spanOfKilometres = ({ firstKm, lastKm }: KmBar, splits: readonly KmSplit[]): SampleSpan => ({
  from: splits[firstKm - 1]!.fromIndex,
  to: splits[lastKm - 1]!.toIndex,
})

/**
 * Null equals nothing, not even another null.
 */
export const isSameSpan = (one: SampleSpan | null, other: SampleSpan | null) =>
  one !== null && one.from === other?.from && one.to === other.to
