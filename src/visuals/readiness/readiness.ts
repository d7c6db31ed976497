/*
 * Turns a loosely typed record into a `Readiness` and derives from it the texts and series to be
 * shown. `readReadiness` comes first: it replaces missing fields with defaults and drops nights
 * without a value, so the other functions can rely on complete objects. They are pure and take
 * `today` as an argument, which keeps the four-week window and the date labels tied to the
 * record's day instead of the clock. Nights and loads are placed by date key, so both series line
 * up column by column.
 */
import { clamp } from '@/lib/checks'
import { shiftDateKey, daysBetween, monthDayLabel, todayKey, type DateKey } from '@/lib/time'
import { withMinusSigns } from '@/training/format'
import { normalizeConfidence, staminaConfidenceLabel } from '@/training/stamina/labels'
import { readinessBand } from '@/training/stamina/readings'
import { dayIn, fieldsIn, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** Whether the body is ready for a hard session: a score, and what was measured at night */

interface NightValue {
  date: DateKey
  value: number
  z: number | null
}

export interface NightMetric {
  key: string
  label: string
  unit: string
  today: number | null
  /**
   * Null if the record gives no deviation, which `nightState` words as not collected.
   */
  todayZ: number | null
  todayDate: DateKey
  mean: number
  sd: number
  /**
   * Holds measured nights only; `nightsShown` puts the gaps back.
   */
  series: NightValue[]
  source: string
}

export interface Readiness {
  /**
   * Null if the record has no finite numeric score.
   */
  score: ReturnType<typeof scoreIn>
  verdict: { text: string; sub: string }
  metrics: NightMetric[]
  loads: { date: DateKey; load: number }[]
  today: DateKey
}

// ---- The score ----

const NARROWEST_BAND = 4

/**
 * The level's own label comes first. A missing wearable counts as low confidence only if the level
 * has no label.
 */
function confidenceText(level: string | null, missingWearable: boolean): string {
  return staminaConfidenceLabel(level) || (missingWearable ? staminaConfidenceLabel('LOW') : '把握待校准')
}

function scoreIn(data: Fields) {
  const readiness = fieldsIn(data.readiness)
  // Stricter than `numberIn`: a score given as text is rejected, too, and then there is no band or
  // confidence either.
  if (typeof readiness.score !== 'number' || !Number.isFinite(readiness.score)) return null
  const value = clamp(Math.round(readiness.score), 0, 100)
  const halfWidth = numberIn(readiness.bandHalfWidth)
  // A missing or negative half width is passed on as null. The band may then be null, which the
  // lines below let through.
  const band = readinessBand(value, halfWidth !== undefined && halfWidth >= 0 ? halfWidth : null)
  // Keeps a very narrow band visible. For a score of 100 ± 0 the width becomes 4, and `left` is 96
  // instead of 100, so that the band doesn't run past the end of the scale.
  const width = band && Math.max(NARROWEST_BAND, band.high - band.low)
  const missingWearable = readiness.missingWearable === true
  return {
    value,
    band: band && { ...band, width: width!, left: Math.min(100 - width!, band.low) },
    missingWearable,
    confidence: confidenceText(normalizeConfidence(readiness.confidenceLevel), missingWearable),
    ledger: withMinusSigns(textIn(readiness.ledgerSummary) || textIn(data.ledgerSummary)),
  }
}

// ---- The nights ----

const metricIn = (metric: Fields): NightMetric => ({
  key: textIn(metric.key),
  label: textIn(metric.label),
  unit: textIn(metric.unit),
  today: numberIn(metric.today) ?? null,
  todayZ: numberIn(metric.todayZ) ?? null,
  todayDate: dayIn(metric.todayDate),
  mean: numberIn(metric.mean) ?? 0,
  sd: numberIn(metric.sd) ?? 0,
  series: recordsIn(metric.series).flatMap(({ date, value, z }) => {
    const known = numberIn(value)
    // A night without a value is dropped, but one that only lacks `z` stays.
    return known === undefined ? [] : [{ date: dayIn(date), value: known, z: numberIn(z) ?? null }]
  }),
  source: textIn(metric.source),
})

/**
 * Without a day in the record, `today` is the date of the last entry in the first metric's series,
 * in the order of the record, and only then the current day.
 */
export function readReadiness(data: Fields): Readiness {
  const metrics = recordsIn(data.metrics).map(metricIn)
  const verdict = fieldsIn(data.verdict)
  return {
    score: scoreIn(data),
    verdict: { text: textIn(verdict.text), sub: textIn(verdict.sub) },
    metrics,
    loads: recordsIn(data.loads).map(({ date, load }) => ({ date: dayIn(date), load: numberIn(load) ?? 0 })),
    today: dayIn(data.today) || metrics[0]?.series.at(-1)?.date || todayKey(),
  }
}

/** `z` counts standard deviations from the usual value, negative if worse. Only worse values are warnings. */
export function nightState(z: number | null): { text: string; tone: 'none' | 'bad' | 'warn' | 'good' } {
  if (z === null) return { text: '未采集', tone: 'none' }
  // The limits themselves belong to the milder state: exactly −1 is a slight deviation, and
  // exactly −0.5 is still usual.
  if (z < -1) return { text: '偏离常态', tone: 'bad' }
  if (z < -0.5) return { text: '略偏常态', tone: 'warn' }
  return z > 1 ? { text: '常态带外', tone: 'none' } : { text: '常态带内', tone: 'good' }
}

/** +0.6σ, −0.3σ with a real minus */
export function deviationText(z: number | null): string {
  if (z === null) return '未采集'
  // Values from −0.04 to 0.04 get no sign and are printed as 0.0σ.
  const sign = z > 0.04 ? '+' : z < -0.04 ? '−' : ''
  return `${sign}${sign ? Math.abs(z).toFixed(1) : '0.0'}σ`
}

/** In per cent, along a ruler from two standard deviations worse than usual to two better */
export const needlePosition = (z: number): number => ((clamp(z, -2, 2) + 2) / 4) * 100

/**
 * Sleep keeps one decimal, as in 6.4; other metrics are rounded to whole numbers.
 */
export const nightValueText = ({ key }: Pick<NightMetric, 'key'>, value: number): string =>
  value.toFixed(key === 'sleep' ? 1 : 0)

/** 昨天, 12月3日; empty if the value is today's, or its day isn't known */
export function nightDateText({ todayDate }: NightMetric, today: DateKey): string {
  if (!todayDate || todayDate === today) return ''
  return daysBetween(todayDate, today) === 1 ? '昨天' : monthDayLabel(todayDate)
}

// ---- The last four weeks ----

export const SHOWN_DAYS = 28

/** One entry for each shown day; null for nights without a measurement */
export function nightsShown({ series }: NightMetric, today: DateKey): (NightValue | null)[] {
  // If two nights have the same date, the later entry replaces the earlier one.
  const byDay = new Map(series.map((night) => [night.date, night]))
  // Runs from the oldest day to `today`: index 0 is 27 days back, index 27 is `today` itself.
  return Array.from(
    { length: SHOWN_DAYS },
    (_, index) => byDay.get(shiftDateKey(today, index + 1 - SHOWN_DAYS)) ?? null,
  )
}

/** The load of each shown day */
export function loadsShown(loads: Readiness['loads'], today: DateKey): number[] {
  // Uses the same day order as `nightsShown`, but a day without a record counts as 0, not as a
  // gap.
  const byDay = new Map(loads.map(({ date, load }) => [date, load]))
  return Array.from(
    { length: SHOWN_DAYS },
    (_, index) => byDay.get(shiftDateKey(today, index + 1 - SHOWN_DAYS)) ?? 0,
  )
}

/**
 * Searches the whole series, so a date before the shown weeks can be read as well. The brackets
 * around the source are left out if it is empty.
 */
export function nightReading(metric: NightMetric, date: DateKey) {
  const { label, unit, mean, sd, series, source } = metric
  const night = series.find((known) => known.date === date)
  if (!night) return { title: `${label} · 暂无记录`, text: `${monthDayLabel(date)}没有采集到数据。` }
  // The usual range is one standard deviation to either side of the mean, rounded like the value
  // itself: 7.2 ± 0.5 hours of sleep reads 6.7–7.7.
  const [low, high] = [mean - sd, mean + sd].map((value) => nightValueText(metric, value))
  return {
    title: `${monthDayLabel(date)} · ${label} ${nightValueText(metric, night.value)} ${unit}`,
    text: `个人常态 ${low}–${high}，当日${nightState(night.z).text}${source && `（${source}）`}。`,
  }
}
