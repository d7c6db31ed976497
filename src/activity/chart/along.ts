import { CLOCK_STEPS, DECIMAL_STEPS } from '@/charts/plot/scale'
import { formatClockDuration } from '@/training/format'
import type { ActivityTrack } from '@/training/track'

/** The horizontal axis of the lanes, in time or distance */
export interface HorizontalAxis {
  /** Where each sample is on the axis */
  values: Float64Array
  /** Of the whole axis, always above 0 */
  length: number
  /** Possible steps from one label to the next */
  steps: readonly number[]
  maxLabels: number
  write: (value: number) => string
  /** Not shown in axis labels */
  unit: string
}

export const timeAxis = ({ seconds }: ActivityTrack): HorizontalAxis => ({
  values: seconds,
  length: Math.max(1, seconds.at(-1)!),
  steps: CLOCK_STEPS,
  maxLabels: 6,
  write: formatClockDuration,
  unit: '',
})

/** In kilometres, or in seconds if there is no distance */
export function distanceAxis(track: ActivityTrack): HorizontalAxis {
  const { filledDistance } = track
  if (!filledDistance.at(-1)) return timeAxis(track)
  return {
    values: filledDistance.map((metres) => metres / 1000),
    length: filledDistance.at(-1)! / 1000,
    steps: DECIMAL_STEPS,
    maxLabels: 7,
    write: (value) => String(Number(value.toFixed(1))),
    unit: ' 公里',
  }
}
