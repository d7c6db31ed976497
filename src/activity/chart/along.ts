import { CLOCK_STEPS, DECIMAL_STEPS } from '@/charts/plot/scale'
import { formatClockDuration } from '@/training/format'
import type { ActivityTrack } from '@/training/track'

/** What the lanes run along. */
export interface Along {
  /** For each sample how far along it is */
  values: Float64Array
  /** How long all of it is, never nothing */
  length: number
  /** Between the labels */
  steps: readonly number[]
  mostLabels: number
  write: (value: number) => string
  /** Behind a single value */
  unit: string
}

export const alongTime = ({ seconds }: ActivityTrack): Along => ({
  values: seconds,
  length: Math.max(1, seconds.at(-1)!),
  steps: CLOCK_STEPS,
  mostLabels: 6,
  write: formatClockDuration,
  unit: '',
})

/** In kilometres; by the clock for who stayed where he was. */
export function alongWay(track: ActivityTrack): Along {
  const { filledDistance } = track
  if (!filledDistance.at(-1)) return alongTime(track)
  return {
    values: filledDistance.map((metres) => metres / 1000),
    length: filledDistance.at(-1)! / 1000,
    steps: DECIMAL_STEPS,
    mostLabels: 7,
    write: (value) => String(Number(value.toFixed(1))),
    unit: ' 公里',
  }
}
