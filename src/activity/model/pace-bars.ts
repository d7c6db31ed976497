import type { IntensityZone } from '@/lib/api/records'
import {
  intensityColor,
  paceZoneOf,
  readPaceAnchors,
  zoneIntensityClass,
  type IntensityClass,
  type LoadProfile,
} from '@/training/zones/anchors'
import { paceClockText } from '@/training/quantities'
import { zoneLabel } from '@/training/workout/sport'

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

/** Where all are within this share of the fastest, they hardly differ. */
const NARROWEST_SPAN = 0.03

/** The fastest bar has the full height, the slowest at least `lowest` per cent. */
export function paceHeights(paces: readonly number[], lowest: number): (pace: number) => number {
  const fastest = Math.min(...paces)
  const span = Math.max(Math.max(...paces) - fastest, fastest * NARROWEST_SPAN)
  return (pace) => lowest + (1 - (pace - fastest) / span) * (100 - lowest)
}

/** The zone of a stretch that was run; what is slower than recovery, on a climb or at a walk, counts as that. */
export const stretchZoneOf = (pace: number, profile: LoadProfile | null | undefined): IntensityZone | null =>
  paceZoneOf(pace, profile) ?? (readPaceAnchors(profile).lt2 ? 'Z1' : null)

export function paceBar(pace: number, height: number, profile: LoadProfile | null | undefined): PaceBar {
  const zone = stretchZoneOf(pace, profile)
  const intensity = zoneIntensityClass(zone)
  return {
    pace,
    paceText: paceClockText(pace) ?? '',
    height,
    zone,
    zoneName: zoneLabel(zone, 'RUNNING_PACE'),
    intensity,
    color: intensityColor(intensity),
  }
}
