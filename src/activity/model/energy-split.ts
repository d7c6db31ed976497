/*
 * Estimates how much of an activity's energy was anaerobic. Each segment is assigned an intensity,
 * the time is added up per intensity, and the fixed shares are averaged with those times as
 * weights. Segments that get no intensity are collected under null and reported apart, so they
 * don't dilute the percentages.
 */
import type { LoadSegment } from '@/lib/api/records'
import { zoneIntensityClass, type IntensityClass } from '@/training/zones/anchors'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { ZONE_KEYS } from '@/training/workout/zone-names'

/** The anaerobic share of the energy at each intensity */
export const EFFORT_CLASS_WEIGHTS: Readonly<Record<IntensityClass, number>> = {
  recovery: 0.02,
  aerobic: 0.05,
  threshold: 0.12,
  critical: 0.25,
  interval: 0.5,
  speed: 0.75,
  sprint: 0.9,
  unknown: 0,
}

export interface EnergySplit {
  /** Per cent, with one decimal */
  aerobicPct: number
  anaerobicPct: number
  classifiedDurationS: number
  unknownDurationS: number
  /** The longest first */
  byDomain: { intensity: IntensityClass; durationS: number; anaerobicShare: number }[]
}

/** `unknown` if the service classified it so, null without a known zone */
export function intensityDomainOfLap(load: LoadSegment): IntensityClass | null {
  // Checked before the zone, so that a segment with a valid zone but an unknown class isn't given
  // the zone's intensity.
  if (load.trainingClass === 'unknown' || load.trainingClassName === 'unknown') return 'unknown'
  return ZONE_KEYS.some((zone) => zone === load.zone)
    ? zoneIntensityClass(load.zone, load.trainingClass)
    : null
}

export function energySystemSplit(loadSegments: readonly LoadSegment[]): EnergySplit {
  const seconds = new Map<IntensityClass | null, number>()
  for (const load of loadSegments) {
    const domain = intensityDomainOfLap(load)
    // An unusable duration adds 0; an intensity left with 0 seconds is removed below.
    seconds.set(domain, (seconds.get(domain) ?? 0) + (positiveNumberOrNull(load.durationS) ?? 0))
  }
  const byDomain = [...seconds]
    .flatMap(([intensity, durationS]) =>
      intensity && durationS
        ? [{ intensity, durationS, anaerobicShare: EFFORT_CLASS_WEIGHTS[intensity] }]
        : [],
    )
    .sort((a, b) => b.durationS - a.durationS)
  const classifiedDurationS = sumOf(byDomain.map(({ durationS }) => durationS))
  const anaerobicS = sumOf(byDomain.map(({ durationS, anaerobicShare }) => durationS * anaerobicShare))
  // Rounded to tenths of a per cent: a share of 0.275 becomes 275 / 10 = 27.5. Without classified
  // time both percentages are 0, so they don't add up to 100.
  const anaerobicPct = classifiedDurationS ? Math.round((anaerobicS / classifiedDurationS) * 1000) / 10 : 0
  return {
    aerobicPct: classifiedDurationS ? Math.round((100 - anaerobicPct) * 10) / 10 : 0,
    anaerobicPct,
    classifiedDurationS,
    unknownDurationS: seconds.get(null) ?? 0,
    byDomain,
  }
}
