import type { CapabilityPaceBand } from './pace-zones'

/** What is known about the runner besides the curve; any part may be missing. */
export interface CapabilityProfileContext {
  vdot?: number
  vdotSource?: string
  speedReserve?: {
    label?: string
    pb200Sec?: number
    pb400Sec?: number
    pb800Sec?: number
    pb1500Sec?: number
    /** Seconds lost by slowing down over the distance */
    fade400Sec?: number
    fade800Sec?: number
  }
  goalRace?: { name?: string; type?: string; daysToRace?: number }
  injury?: InjuryContext
  /** Over the last 8 weeks */
  enduranceBase?: { weeklyAvgKm?: number; longestKm?: number }
  paceBands?: CapabilityPaceBand[]
}

export interface InjuryContext {
  active?: boolean
  site?: string
  statusLabel?: string
  /** Seconds per kilometre */
  recoveryPaceCeilingSec?: number
  summary?: string
}
