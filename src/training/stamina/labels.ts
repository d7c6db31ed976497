/*
 * Turns codes and numbers from the service into short display texts. Code tables go through one
 * factory that gives a tolerant lookup and, where needed, a normalizer that narrows the code's
 * type. The figure formatters give an empty string or null for values they can't show, so callers
 * can leave them out. Evidence lines combine the vendor names with the metric formatting.
 */
import { DEVICE_PROVIDER_NAMES } from '@/lib/account/vendors'
import type { BodySignal, WearableMetric } from '@/lib/api/status'
import { finiteNumberOrNull, isAtLeastZero } from '@/lib/checks'
import { slashDate } from '../format'

/** Texts for the service's estimates of the body. Labels of unknown codes are empty. */

const codeOf = (value: unknown) => (typeof value === 'string' ? value.trim().toUpperCase() : '')

/**
 * Keys must be upper case, because input is trimmed and upper-cased before the lookup: ' low '
 * finds LOW. For an unknown code `normalize` gives null.
 */
function labelsOf<Code extends string>(labels: Readonly<Record<Code, string>>) {
  const known = new Map<string, string>(Object.entries(labels))
  return {
    normalize(value: unknown): Code | null {
      const code = codeOf(value)
      return known.has(code) ? (code as Code) : null
    },
    label: (value: unknown): string => known.get(codeOf(value)) ?? '',
  }
}

/**
 * The keys also form the type that `normalizeConfidence` returns. The summaries in `readings.ts`
 * list the same codes, so a new key here has to be added there too.
 */
export const { normalize: normalizeConfidence, label: staminaConfidenceLabel } = labelsOf({
  HIGH: '把握较高',
  MEDIUM: '把握适中',
  LOW: '摸底中',
})
export const { normalize: normalizeStrainLevel, label: strainLevelLabel } = labelsOf({
  HIGH: '较高',
  ELEVATED: '偏高',
  MODERATE: '适中',
  LOW: '偏低',
})
export const { label: mechanicalDriverLabel } = labelsOf({
  DOWNHILL_ECCENTRIC: '48h 下坡离心峰值',
  FAST_PACE: '快配速拉伸冲击',
  SESSION_PEAK: '近期单次负荷峰值',
})
export const { label: missingSignalLabel } = labelsOf({
  ELEVATION_LOSS: '缺海拔',
  ELEV_CORRUPT: '海拔异常已剔除',
  SPEED_CORRUPT: '极速异常已剔除',
  FASTEST_KM: '缺最快公里',
})
export const { label: painAlertLabel } = labelsOf({ HEIGHTENED: '重点留意', WATCH: '留意' })

const { garmin, coros, huawei, zepp, suunto, polar } = DEVICE_PROVIDER_NAMES
/**
 * `providerName` looks codes up exactly as they come, without the trimming and upper-casing of the
 * other tables.
 */
export const PROVIDER_NAMES: Readonly<Record<string, string>> = {
  GARMIN: garmin,
  COROS: coros,
  HUAWEI: huawei,
  APPLE_HEALTH: 'Apple 健康',
  ZEPP: zepp,
  SUUNTO: suunto,
  POLAR: polar,
}
/** An unknown vendor is shown by its code. */
export const providerName = (provider: string | null | undefined): string =>
  PROVIDER_NAMES[provider ?? ''] ?? provider ?? ''

export const missingWearableText = (isMissing: boolean): string | null => (isMissing ? '缺穿戴观测' : null)

/** Each text once, in the order of its first appearance */
export const uniqueTexts = (value: unknown): string[] =>
  Array.isArray(value)
    ? [...new Set(value.map((text) => (typeof text === 'string' ? text.trim() : '')))].filter(Boolean)
    : []

// ---- Figures ----

/** 72 ± 7 */
export function scoreWithBandText(score: number | null | undefined, halfWidth?: number | null): string {
  if (finiteNumberOrNull(score) === null) return ''
  return `${Math.round(score!)}${isAtLeastZero(halfWidth) ? ` ± ${Math.round(halfWidth)}` : ''}`
}

/** What today's training costs: -3.3% */
export function staminaCostText(cost: number | null | undefined): string | null {
  if (!isAtLeastZero(cost)) return null
  // An exact zero is handled first, since the fallback below would turn it into '-<0.1%'.
  if (cost === 0) return '0%'
  // Rounds to one decimal: 3.27 gives '-3.3%'. A cost of 0.04 rounds to 0, which is falsy, so
  // '-<0.1%' is shown instead of a false zero.
  return `-${Math.round(cost * 10) / 10 || '<0.1'}%`
}

/**
 * Digits are fixed, so 7 hours of sleep reads 7.0 and lines up with 7.3.
 */
export const metricDigits = (metric: Pick<WearableMetric, 'key'>) => (metric.key === 'sleep' ? 1 : 0)

/** 7.3 小时, 49 ms */
export const metricValueText = (
  metric: Pick<WearableMetric, 'key' | 'unit'>,
  value: number | null | undefined,
): string => (typeof value === 'number' ? `${value.toFixed(metricDigits(metric))} ${metric.unit}` : '')

/**
 * Other states get no drawing, even if all three numbers are present.
 */
const COMPARED = new Set(['BELOW', 'ABOVE', 'IN_RANGE', 'STALE'])

/** Where the usual range and the latest value are drawn, in percent. The range takes at most the middle third. */
export function wearableBandGeometry({ low, high, latest, state }: WearableMetric) {
  if (typeof low !== 'number' || typeof high !== 'number' || typeof latest !== 'number') return null
  if (!COMPARED.has(state)) return null
  // The margin on each side is at least as wide as the range, which keeps the band within a third.
  // The other two terms keep the divisor above zero if low equals high: at 50 the margin is 2.5
  // and the band has no width, at 50%.
  const margin = Math.max(high - low, Math.abs(high) * 0.05, 0.1)
  // For a range of 40 to 60 the margin is 20, so the scale runs from 20 to 80: the band starts at
  // 33.3% and a latest value of 70 lies at 83.3%. A value of 90 would be beyond the scale and is
  // held at 100%.
  const positionOf = (value: number) =>
    Math.min(100, Math.max(0, ((value - low + margin) / (high - low + 2 * margin)) * 100))
  return { bandLeft: positionOf(low), bandWidth: positionOf(high) - positionOf(low), dot: positionOf(latest) }
}

export const hasProviderChoice = ({ providers }: WearableMetric): boolean => providers.length > 1

/** 高驰 · 12/22 41 ms、12/23 39 ms */
export function evidenceText(
  { metric: key, provider, evidence }: BodySignal,
  metrics: readonly WearableMetric[],
): string {
  // If no metric has this key, the values are still listed, but as raw numbers without a unit.
  const metric = metrics.find((other) => other.key === key)
  const values = evidence.map(
    ({ date, value }) => `${slashDate(date)} ${metric ? metricValueText(metric, value) : value}`,
  )
  // Empty parts are dropped before joining, so a signal without a provider or without evidence
  // leaves no stray separator.
  return [providerName(provider), values.join('、')].filter(Boolean).join(' · ')
}
