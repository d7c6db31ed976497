/*
 * Turns timed entries or reps into a distribution over intensities. Entries are merged by
 * intensity and label, put in order and given exact percentages, whose rounded-down versions are
 * then topped up to a sum of 100.
 */
import type { IntensityClass } from '@/training/zones/anchors'
import { sumOf } from '@/lib/checks'
import type { RepBout } from '@/training/zones/reps'
import { segmentZoneOf, type SegmentZone, type SegmentZones } from './segment-zones'

const INTENSITY_ORDER: readonly IntensityClass[] = [
  'recovery',
  'aerobic',
  'threshold',
  'critical',
  'interval',
  'speed',
  'sprint',
  'unknown',
]

const UNKNOWN_ZONE: SegmentZone = { intensity: 'unknown', label: '强度未知' }

interface IntensitySlice extends SegmentZone {
  seconds: number
  percent: number
  /** Whole, and rounded so that all slices add up to 100 */
  displayPercent: number
}

export interface IntensitySlices {
  totalSeconds: number
  slices: IntensitySlice[]
}

/** The time at each intensity, from easy to hard, with the unknown last; null if there is none */
export function intensitySlices(
  items: readonly (SegmentZone & { seconds: number })[],
): IntensitySlices | null {
  const merged = new Map<string, SegmentZone & { seconds: number }>()
  for (const { intensity, label: text, seconds } of items) {
    // Written as a positive condition so that NaN fails it too.
    if (!(seconds > 0 && seconds < Infinity)) continue
    const label = text.trim() || UNKNOWN_ZONE.label
    // The label is part of the key, so one intensity with two labels stays two slices.
    const key = `${intensity}:${label}`
    merged.set(key, { intensity, label, seconds: seconds + (merged.get(key)?.seconds ?? 0) })
  }
  const totalSeconds = sumOf([...merged.values()].map(({ seconds }) => seconds))
  if (!totalSeconds) return null

  const slices = [...merged.values()]
    .sort((a, b) => INTENSITY_ORDER.indexOf(a.intensity) - INTENSITY_ORDER.indexOf(b.intensity))
    .map((slice) => {
      const percent = (slice.seconds / totalSeconds) * 100
      return { ...slice, percent, displayPercent: Math.floor(percent) }
    })
  const missing = 100 - sumOf(slices.map(({ displayPercent }) => displayPercent))
  // The largest remainders come first. Three slices of 33.3 leave 1 point over; `sort` is stable,
  // so on a tie the easier slice gets it.
  const byRemainder = [...slices].sort((a, b) => (b.percent % 1) - (a.percent % 1))
  // `byRemainder` is a new array of the same objects, so this updates `slices` without reordering
  // them.
  for (const slice of byRemainder.slice(0, missing)) slice.displayPercent += 1
  return { totalSeconds, slices }
}

/**
 * Reps without a zone count as unknown, so their time stays in the total.
 */
export const repIntensitySlices = (reps: readonly RepBout[], zones: SegmentZones): IntensitySlices | null =>
  intensitySlices(
    reps.map((rep) => ({ ...(segmentZoneOf(zones, rep) ?? UNKNOWN_ZONE), seconds: rep.durationS })),
  )
