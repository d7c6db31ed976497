import { kmSplitsFromSamples } from '../../src/activity/model/km-splits.ts'
import type { Pauses } from '../../src/activity/model/pauses.ts'
import { readTrack, type ActivityTrack, type SampleSpan } from '../../src/training/track.ts'
import type { Run } from '../figures/glance.ts'
import { piecesOnFoot } from '../figures/on-foot.ts'
import { round } from '../numbers.ts'
import { detailOf } from '../training/diary.ts'

/** Figures that are calculated from the samples of a single run */

export interface RunTrack extends ActivityTrack {
  pauses: Pauses
  /** Less than the recorded distance if the watch was still running during the drive home */
  metresOnFoot: number
}

export function trackOf({ activity }: Run): RunTrack | null {
  const { trainResult } = detailOf(activity)
  const track = readTrack(trainResult)
  const last = piecesOnFoot(activity).at(-1)
  return (
    track && {
      ...track,
      pauses: trainResult.nativeMetricsJson?.pauseIntervals ?? [],
      metresOnFoot: last ? Math.ceil(last.startM + last.metres) : 0,
    }
  )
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

/** The full kilometres of a run, without those driven after it */
export function kmSplitsOf(track: RunTrack) {
  const onFoot = kmSplitsFromSamples(track, track.pauses).filter(({ km }) => km * 1000 <= track.metresOnFoot)
  return onFoot.map(({ km, seconds, fromIndex, toIndex }) => {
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
