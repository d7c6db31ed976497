import type { IntensityZone } from '@/lib/api/records'
import { clamp } from '@/lib/checks'
import {
  intensityColor,
  paceZoneOf,
  readPaceAnchors,
  zoneIntensityClass,
  type IntensityClass,
  type LoadProfile,
} from '@/training/zones/anchors'
import { paceClockText } from '@/training/quantities'
import { zoneName } from '@/training/workout/zone-names'

/** Planned paces in seconds per kilometre */
export type PlannedPaces = readonly [fastest: number, slowest: number]

/** A pace as a bar: the faster, the higher. */
export interface PaceBar {
  /** Seconds per kilometre */
  pace: number
  paceText: string
  /** Per cent */
  height: number
  zone: IntensityZone | null
  zoneName: string
  intensity: IntensityClass
  color: string
}

/** If all paces differ by less than this share of the fastest, even the slowest bar is higher than `lowest`. */
const NARROWEST_SPAN = 0.03

/** The fastest bar has the full height, the slowest at least `lowest` per cent. */
export function paceHeightScale(paces: readonly number[], lowest: number): (pace: number) => number {
  const fastest = Math.min(...paces)
  const span = Math.max(Math.max(...paces) - fastest, fastest * NARROWEST_SPAN)
  return (pace) => lowest + (1 - (pace - fastest) / span) * (100 - lowest)
}

/**
 * The zone of a stretch that was run. Anything slower than recovery, such as a climb or a walk, counts as Z1 if the
 * threshold is known.
 */
export const stretchZoneOf = (pace: number, profile: LoadProfile | null | undefined): IntensityZone | null =>
  paceZoneOf(pace, profile) ?? (readPaceAnchors(profile).lt2 ? 'Z1' : null)

/** The band reaches at most this high, in per cent of the highest bar. */
const HIGHEST_BAND = 130

/**
 * The planned paces as a band behind the bars, in the colour of the bar that comes closest; null if nothing of it would
 * be visible
 */
export function plannedBand(
  [fastest, slowest]: PlannedPaces,
  bars: readonly PaceBar[],
  heightOf: (pace: number) => number,
) {
  const bottom = clamp(heightOf(slowest), 0, HIGHEST_BAND)
  const top = clamp(heightOf(fastest), 0, HIGHEST_BAND)
  const awayOf = ({ pace }: PaceBar) => Math.abs(pace - (fastest + slowest) / 2)
  const { color } = bars.reduce((nearest, bar) => (awayOf(bar) < awayOf(nearest) ? bar : nearest))
  return top > bottom ? { bottom, top, color } : null
}
export type PlannedBand = ReturnType<typeof plannedBand>

export function paceBar(pace: number, height: number, profile: LoadProfile | null | undefined): PaceBar {
  const zone = stretchZoneOf(pace, profile)
  const intensity = zoneIntensityClass(zone)
  return {
    pace,
    paceText: paceClockText(pace) ?? '',
    height,
    zone,
    zoneName: zoneName(zone, 'RUNNING_PACE'),
    intensity,
    color: intensityColor(intensity),
  }
}
