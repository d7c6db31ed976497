import type { LapRepGroup } from '@/lib/api/corrections'
import { isRecord, sumOf } from '@/lib/checks'
import type { NativeMetrics } from '@/lib/api/records'
import { formatDecimal1 } from '@/lib/durations'
import { paceWithoutUnit } from '@/training/quantities'

/**
 * Limits and texts for corrected laps; the coach's drafts use some of them, too. Paces are in seconds per kilometre.
 */

type Measure = number | null | undefined

export const MAX_REPS = 60
const isWholeWithin = (value: number, min: number, max: number) =>
  Number.isInteger(value) && value >= min && value <= max

/** Metres of a lap or a rep */
export const isValidLapDistance = (metres: number) => isWholeWithin(metres, 100, 10_000)

/** Whether the service can look for the laps of these reps */
export const isValidLapGroupDraft = (reps: readonly LapRepGroup[]): boolean =>
  reps.length > 0 &&
  reps.every(
    ({ distanceMeters, count }) =>
      isValidLapDistance(Number(distanceMeters)) && isWholeWithin(Number(count), 1, MAX_REPS),
  ) &&
  sumOf(reps.map(({ count }) => Number(count))) <= MAX_REPS

/** 6 × 400 米 + 4 × 200 米, even if the reps are listed one by one */
export function lapGroupsText(reps: readonly LapRepGroup[] | null | undefined): string {
  const groups: LapRepGroup[] = []
  for (const { count, distanceMeters } of reps ?? []) {
    if (!(count > 0 && distanceMeters > 0)) continue
    const last = groups.at(-1)
    if (last?.distanceMeters === distanceMeters) last.count += count
    else groups.push({ count, distanceMeters })
  }
  return groups.map(({ count, distanceMeters }) => `${count} × ${distanceMeters} 米`).join(' + ')
}

const signOf = (value: number) => (value > 0 ? '+' : value < 0 ? '−' : '')

/** +88; empty if nothing changes */
export function signedMetres(change: Measure): string {
  const metres = Math.round(Number(change)) || 0
  return metres ? `${signOf(metres)}${Math.abs(metres)}` : ''
}

/** 总距离 +88 米 */
export function totalDistanceDeltaText(change: Measure): string {
  const metres = signedMetres(change)
  return metres ? `总距离 ${metres} 米` : '总距离不变'
}

const isPositive = (value: Measure): value is number => Number(value) > 0

export const lapPaceText = (secondsPerKm: Measure): string => paceWithoutUnit(Number(secondsPerKm)) || '-'

export const lapMetersText = (metres: Measure): string =>
  isPositive(metres) ? `${formatDecimal1(Number(metres))} 米` : '-'

/** How much longer the true distance is than the recorded one: +2.8% */
export function lapDeviationPercentText(factor: Measure): string {
  if (!isPositive(factor)) return '-'
  const perMille = Math.round((Number(factor) - 1) * 1000)
  return `${signOf(perMille)}${(Math.abs(perMille) / 10).toFixed(1)}%`
}

/** The correction of laps or of the total distance that is in force for an activity */
export interface LapCorrectionMarker {
  correctionId: number
  /** The samples were corrected as well, so that the curves fit the laps. */
  streamCorrected: boolean
  correctedLapCount: number
  deltaMeters: number
}

export function readLapCorrection(metrics: NativeMetrics | null | undefined): LapCorrectionMarker | null {
  const stored = metrics?.lapCorrection
  if (!isRecord(stored) || !Number.isFinite(Number(stored.correctionId))) return null
  return {
    correctionId: Number(stored.correctionId),
    streamCorrected: stored.streamCorrected !== false,
    correctedLapCount: Number(stored.correctedLapCount) || 0,
    deltaMeters: Number(stored.deltaMeters) || 0,
  }
}
