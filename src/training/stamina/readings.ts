import type { BodyStatus } from '@/lib/api/status'
import { clamp, finiteNumberOrNull, isAtLeastZero, trimmedText } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { normalizeConfidence, normalizeStrainLevel, uniqueTexts } from './labels'
import type { StaminaScore } from './stamina-days'

/** The service's estimates, prepared for drawing: how rested the body is, and how much load the legs still carry. */

// ---- Readiness, 0 to 100 ----

export interface ReadinessSummary {
  score: number
  bandHalfWidth: number | null
  confidenceLevel: 'HIGH' | 'MEDIUM' | 'LOW' | null
  ledgerSummary: string | null
  missingWearable: boolean
  /** False if only the plain stamina score is known */
  fromTwoStateEngine: boolean
}

/** Null if there is neither an estimate nor a stamina score */
export function normalizeReadiness(
  body: Partial<Pick<BodyStatus, 'readiness' | 'status'>> | null | undefined,
): ReadinessSummary | null {
  const score = finiteNumberOrNull(body?.readiness?.score)
  const known = score ?? finiteNumberOrNull(body?.status?.stamina)
  if (known === null) return null
  const estimate = score === null ? null : body?.readiness
  return {
    score: Math.round(known),
    bandHalfWidth: isAtLeastZero(estimate?.bandHalfWidth) ? estimate.bandHalfWidth : null,
    confidenceLevel: normalizeConfidence(estimate?.confidenceLevel),
    ledgerSummary: trimmedText(estimate?.ledgerSummary) || null,
    missingWearable: estimate?.missingWearable === true,
    fromTwoStateEngine: score !== null,
  }
}

/** The body status as today's score; empty if it has none */
export function todayScoresOf(body: BodyStatus, today: DateKey): StaminaScore[] {
  const readiness = normalizeReadiness(body)
  return readiness ? [{ date: today, ...readiness }] : []
}

export const isStaminaLow = (score: number): boolean => score <= 50

const NARROWEST_BAND = 2

/** The range in which the true score probably lies; null if unknown */
export function readinessBand(score: number | null | undefined, halfWidth: number | null | undefined) {
  if (typeof score !== 'number' || typeof halfWidth !== 'number') return null
  const half = Math.round(halfWidth)
  const low = clamp(score - half, 0, 100)
  const high = clamp(score + half, 0, 100)
  return {
    halfWidth: half,
    low,
    high,
    width: Math.max(NARROWEST_BAND, high - low),
    /** The centre of the band's caption, which mustn't reach beyond the scale */
    captionLeft: clamp((low + high) / 2, 11, 89),
  }
}

const SCORE_PREFIX = /^\s*\d+\s*±\s*\d+\s*[：:]\s*/
const MISSING_CLAUSE = '缺穿戴观测（仅扩把握带）'
const MISSING_WEARABLE = new RegExp(
  `\\s{0,9}[，,；;]\\s{0,9}${MISSING_CLAUSE}|^${MISSING_CLAUSE}[，,；;]?\\s*`,
  'g',
)

/** What changed the score, without the score itself or the note on missing watch data: both are shown separately. */
export function readinessLedgerText(summary: ReadinessSummary | null): string {
  const text = (summary?.ledgerSummary ?? '').replace(SCORE_PREFIX, '').trim()
  return summary?.missingWearable ? text.replaceAll(MISSING_WEARABLE, '').trim() : text
}

// ---- Mechanical load of the legs, 0 to 95 ----

export const MAX_MECHANICAL_LOAD = 95

export interface MechanicalLoadSummary {
  index: number
  bandHalfWidth: number
  confidenceLevel: 'HIGH' | 'MEDIUM' | 'LOW' | null
  strainTier: 'HIGH' | 'ELEVATED' | 'MODERATE' | 'LOW' | null
  drivers: string[]
  missingSignals: string[]
  peakDeltaPct: number | null
  painAccessGranted: boolean
  /** The injury that the load concerns; null if there is none, or if the viewer may not know of it */
  painLinkage: { siteLabel: string; cluster: string; alertLevel: string; summary: string } | null
}

export function normalizeMechanicalLoad(
  body: Partial<Pick<BodyStatus, 'mechanical'>> | null | undefined,
): MechanicalLoadSummary | null {
  const mechanical = body?.mechanical
  const index = finiteNumberOrNull(mechanical?.index)
  if (!mechanical || index === null || index < 0 || index > MAX_MECHANICAL_LOAD) return null
  const { bandHalfWidth, peakDeltaPct, painLinkage } = mechanical
  const painAccessGranted = mechanical.painAccessGranted === true
  const linkage = {
    siteLabel: trimmedText(painLinkage?.siteLabel),
    cluster: trimmedText(painLinkage?.cluster),
    alertLevel: trimmedText(painLinkage?.alertLevel).toUpperCase(),
    summary: trimmedText(painLinkage?.summary),
  }
  const tellsOfPain = painAccessGranted && Boolean(linkage.siteLabel || linkage.summary)
  return {
    index: Math.round(index),
    bandHalfWidth: isAtLeastZero(bandHalfWidth) ? Math.round(bandHalfWidth) : 0,
    confidenceLevel: normalizeConfidence(mechanical.confidenceLevel),
    strainTier: normalizeStrainLevel(mechanical.strainTier),
    drivers: uniqueTexts(mechanical.drivers),
    missingSignals: uniqueTexts(mechanical.missingSignals),
    peakDeltaPct: finiteNumberOrNull(peakDeltaPct) === null ? null : Math.round(peakDeltaPct!),
    painAccessGranted,
    painLinkage: tellsOfPain ? linkage : null,
  }
}

/** The value and its margin of error as positions on the bar, in percent; `low` and `high` are the margin as values */
export function mechanicalLoadBar(index: number, halfWidth: number) {
  const value = clamp(finiteNumberOrNull(index) ?? 0, 0, MAX_MECHANICAL_LOAD)
  const half = isAtLeastZero(halfWidth) ? halfWidth : 0
  const low = clamp(value - half, 0, MAX_MECHANICAL_LOAD)
  const high = clamp(value + half, 0, MAX_MECHANICAL_LOAD)
  const percent = (part: number) => Math.round((part / MAX_MECHANICAL_LOAD) * 10_000) / 100
  return {
    fillPct: percent(value),
    bandLeftPct: percent(low),
    bandWidthPct: percent(high - low),
    low: Math.round(low),
    high: Math.round(high),
  }
}
