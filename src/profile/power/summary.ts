/*
 * Turns an untyped answer from the service into numbers, flags and display texts that the rest of
 * the code can rely on. The small readers go through `valuesOf`, so they accept both spellings of
 * a key and fall back to null, false or an empty object. `normalizeOrvPowerSummary` uses them once
 * on the whole answer but leaves the bands and predictions unread. Single bands are read later
 * with `paceBandOf`, and the formatters turn its numbers into text, with a placeholder or empty
 * text for null.
 */
import { isRecord } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'
import { paceWithoutUnit } from '@/training/quantities'
import { ZONE_KEYS, zoneNameForSport } from '@/training/workout/zone-names'
import { intensityColor, snakeCase, zoneIntensityClass } from '@/training/zones/anchors'

/** How the service rates the runner: a score, its parts, and the paces that follow from it. */

// ---- Keys come in snake case or in camel case ----

const valuesOf = (record: unknown, key: string) =>
  isRecord(record) ? [record[snakeCase(key)], record[key]].filter((value) => value != null) : []

/** 58.3, also if it was sent as text */
export const numberOf = (record: unknown, key: string): number | null =>
  valuesOf(record, key)
    .map(Number)
    .find((value) => Number.isFinite(value)) ?? null

/**
 * Only real booleans count: the text "true" or the number 1 is passed over, and the result is then
 * false.
 */
const flagOf = (record: unknown, key: string): boolean =>
  valuesOf(record, key).find((value) => typeof value === 'boolean') ?? false

/**
 * The empty object lets callers look up a key without a check for null.
 */
const mapOf = (record: unknown, key: string) => valuesOf(record, key).find(isRecord) ?? {}

// ---- The score and its parts ----

const PILLARS = [
  { key: 'vo2max_6m', sentAs: ['vo2max_6m', 'vo2max6m'], label: '摄氧' },
  { key: 'threshold_60m', sentAs: ['threshold_60m', 'threshold60m'], label: '阈值' },
  { key: 'durability_180m', sentAs: ['durability_180m', 'durability180m'], label: '耐力' },
]

export type OrvPowerSummary = NonNullable<ReturnType<typeof normalizeOrvPowerSummary>>

/**
 * Null is returned only if the source isn't an object. An empty object still gives a full summary,
 * with null numbers, false flags and no pillars.
 */
export function normalizeOrvPowerSummary(source: unknown) {
  if (!isRecord(source)) return null
  const pillars = mapOf(source, 'pillars')
  // Kept in a variable because it also stands in for `hasSprintData` when the answer has neither
  // spelling of that key. A `hasSprintData` that was sent as false stays false.
  const hasShortData = flagOf(source, 'hasShortData')
  return {
    hasAnchor: flagOf(source, 'hasAnchor'),
    orvScore: numberOf(source, 'orvScore'),
    orvBandHalf: numberOf(source, 'orvBandHalf'),
    vdot: numberOf(source, 'vdot'),
    archetype: typeof source.archetype === 'string' ? source.archetype : null,
    lt1PaceSec: numberOf(source, 'lt1PaceSecPerKm'),
    lt2PaceSec: numberOf(source, 'lt2PaceSecPerKm'),
    watchThresholdPaceSec: numberOf(source, 'watchThresholdPaceSecPerKm'),
    onlyShortExtrap: flagOf(source, 'onlyShortExtrap'),
    hasShortData,
    hasSprintData: valuesOf(source, 'hasSprintData').length ? flagOf(source, 'hasSprintData') : hasShortData,
    pillars: PILLARS.flatMap(({ key, sentAs, label }) => {
      // The first spelling that holds an object wins. A pillar without a readable score is left
      // out of the list, but a score of 0 stays.
      const score = numberOf(sentAs.map((name) => pillars[name]).find(isRecord), 'score')
      return score === null ? [] : [{ key, label, score }]
    }),
    paceBands: mapOf(source, 'paceBands'),
    racePredictions: mapOf(source, 'racePredictions'),
  }
}

export const ARCHETYPES = ['耐力型', '均衡型', '速度型'] as const
export type Archetype = (typeof ARCHETYPES)[number]

// ---- The seven zones ----

const SHORT_NAMES = ['恢复', '有氧', '阈值', '临界', '摄氧', '重复', '冲刺']
/**
 * Short names are matched by position, so `SHORT_NAMES` must have the order and length of
 * `ZONE_KEYS`.
 */
export const BAND_ZONES = ZONE_KEYS.map((key, index) => ({
  key,
  name: zoneNameForSport(key),
  shortName: SHORT_NAMES[index]!,
  color: intensityColor(zoneIntensityClass(key)),
}))

/** `slow` and `fast` in seconds per kilometre, `lap` in seconds for 400 m */
export const paceBandOf = (bands: unknown, key: string) => {
  // If the band isn't an object, the status is 'empty' and the three numbers are null.
  const band = isRecord(bands) ? bands[key] : null
  return {
    status: isRecord(band) ? band.status : 'empty',
    slow: numberOf(band, 'slowS'),
    fast: numberOf(band, 'fastS'),
    lap: numberOf(band, 'lap400S'),
  }
}

// ---- Texts ----

type MaybeNumber = number | null | undefined

/** 4'50" */
export const formatBandPace = (secondsPerKm: MaybeNumber): string =>
  paceWithoutUnit(secondsPerKm, 'closed') || '--'

/**
 * Rounds to whole seconds, so 87.5 becomes 88".
 */
export const lapText = (seconds: number | null) => (seconds === null ? '' : `${Math.round(seconds)}"`)

/** The time of a 400 m lap at this pace: 116" */
export const formatLap400 = (secondsPerKm: MaybeNumber): string =>
  Number.isFinite(secondsPerKm) && secondsPerKm! > 0 ? lapText(secondsPerKm! * 0.4) : ''

/** 12.5s, 19:27, 1:28:47 */
export function formatRaceTime(seconds: MaybeNumber): string {
  // `Number.isFinite` is false for null and undefined too, which is why the assertions with `!`
  // hold.
  if (!Number.isFinite(seconds) || seconds! <= 0) return '--'
  // Below 100 seconds, `Number` drops the trailing zeros that `toFixed` adds: 12.50 becomes 12.5s.
  return seconds! < 100 ? `${Number(seconds!.toFixed(2))}s` : formatClockDuration(seconds)
}
