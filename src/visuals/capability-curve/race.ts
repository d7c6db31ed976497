import { formatClockDuration } from '@/training/format'
import { formatRaceGap } from '../frame/format'

export interface CapabilityRace {
  label: string
  meters: number
  /** `speed_reserve` where `seconds` come from the runner's sprint, not from the curve */
  model?: string
  seconds?: number
  /** False where little is known that it could rest on */
  reliable?: boolean
}

export const isShortRace = (meters: number) => meters > 0 && meters <= 3500
export const isSprintRace = (meters: number) => meters > 0 && meters <= 500

/** A race's time, or how far two of them are apart */
export const raceTimeText = (seconds: number, meters: number): string =>
  isShortRace(meters) ? formatRaceGap(seconds) : formatClockDuration(Math.abs(seconds))
