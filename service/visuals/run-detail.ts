import { kmSplitsFromSamples } from '../../src/activity/model/km-splits.ts'
import type { Pauses } from '../../src/activity/model/pauses.ts'
import { readTrack, type ActivityTrack, type SampleSpan } from '../../src/training/track.ts'
import type { Run } from '../figures/glance.ts'
import { round } from '../numbers.ts'
import { detailOf } from '../training/diary.ts'

/** Figures that are calculated from the samples of a single run */

interface RunTrack extends ActivityTrack {
  pauses: Pauses
}

export function trackOf({ activity }: Run): RunTrack | null {
  const { trainResult } = detailOf(activity)
  const track = readTrack(trainResult)
  return track && { ...track, pauses: trainResult.nativeMetricsJson?.pauseIntervals ?? [] }
}

/** The mean of the known values; null if there are none */
export function meanWithin(values: Float64Array, { from, to }: SampleSpan): number | null {
  const known = values.subarray(from, to + 1).filter((value) => !Number.isNaN(value))
  return known.length ? known.reduce((sum, value) => sum + value, 0) / known.length : null
}

function climbWithin(heights: Float64Array, { from, to }: SampleSpan): number {
  let climb = 0
  for (let index = from + 1; index <= to; index += 1)
    climb += Math.max(0, heights[index]! - heights[index - 1]!) || 0
  return climb
}

/** The full kilometres of a run */
export function kmSplitsOf(track: RunTrack) {
  return kmSplitsFromSamples(track, track.pauses).map(({ km, seconds, fromIndex, toIndex }) => {
    const span = { from: fromIndex, to: toIndex }
    const heartRate = meanWithin(track.heartRate, span)
    return {
      /** The heart rate in the second half of the kilometre, when it has adapted */
      effort: meanWithin(track.heartRate, { from: (fromIndex + toIndex) >> 1, to: toIndex }),
      km,
      seconds: round(seconds, 1),
      avgHr: heartRate && Math.round(heartRate),
      ascent: track.has.elevation ? Math.round(climbWithin(track.elevation, span)) : null,
    }
  })
}
