import { formatClockDuration } from '@/training/format'
import { formatRaceGap } from '../frame/format'

export interface CapabilityRace {
  label: string
  meters: number
  /** `speed_reserve` if `seconds` are estimated from the runner's sprint speed, not from the curve */
  model?: string
  seconds?: number
  /** False if there is little data behind the prediction */
  reliable?: boolean
}

export const isShortRace = (meters: number) => meters > 0 && meters <= 3500
export const isSprintRace = (meters: number) => meters > 0 && meters <= 500

/** A race time, or the difference between two */
export const raceTimeText = (seconds: number, meters: number): string =>
  isShortRace(meters) ? formatRaceGap(seconds) : formatClockDuration(Math.abs(seconds))
