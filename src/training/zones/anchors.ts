/*
 * Reads a runner's paces and thresholds from loosely typed records and derives zones, bands and
 * colours from them. `readPaceAnchors` reduces a profile to positive numbers or null, and the zone
 * and colour checks build on its result. Fewer seconds are faster, so the limit of a zone is its
 * slowest pace. `normalizeThresholdState` is a separate path that merges two records into one
 * state. No function here keeps anything between calls.
 */
import { type IntensityZone } from '@/lib/api/records'
import { isAtLeastZero, isRecord, positiveNumberOrNull, trimmedTextOrNull } from '@/lib/checks'

/** A runner's own paces, as the service computes them, and what they say about intensity. Paces are seconds per km. */

export type IntensityClass =
  | 'recovery'
  | 'aerobic'
  | 'threshold'
  | 'critical'
  | 'interval'
  | 'speed'
  | 'sprint'
  | 'unknown'

export const INTENSITY_LABELS: Record<IntensityClass, string> = {
  recovery: '恢复 / 激活',
  aerobic: '有氧耐力',
  threshold: '阈值 / 稳态',
  critical: '临界配速',
  interval: '无氧阈值 / 间歇',
  speed: '速度 / 冲刺',
  sprint: '冲刺',
  unknown: '强度未知',
}

/** The service's record, with snake-case keys. Read it through the functions below. */
export type LoadProfile = Readonly<Record<string, unknown>>

/**
 * Each anchor is a positive number or null. They may contradict one another: reading them doesn't
 * check their order.
 */
export interface PaceAnchors {
  lt1: number | null
  lt2: number | null
  critical: number | null
  mas: number | null
  shortSpeed: number | null
  speedEndurance: number | null
}

interface PaceBand {
  slow: number
  fast: number
}

export interface ThresholdBands {
  aerobic: PaceBand
  anaerobic: PaceBand
}

/**
 * Both factors lengthen the `lt2` pace, which makes it slower: 300 gives 387 for the end of Z2 and
 * about 545.5 for the end of Z1.
 */
export const ZONE2_LT2_FACTOR = 1.29
export const ZONE1_LT2_FACTOR = 1.8181818181818181

/**
 * Numbers sent as text aren't converted, but count as missing. The older threshold key steps in
 * whenever the newer one is unusable, not just when it is absent.
 */
export function readPaceAnchors(profile: LoadProfile | null | undefined): PaceAnchors {
  const pace = (key: string) => positiveNumberOrNull(profile?.[key])
  return {
    lt1: pace('lt1_pace_sec_per_km'),
    lt2: pace('lt2_pace_sec_per_km') ?? pace('threshold_pace_sec_per_km'),
    critical: pace('critical_speed_pace_sec_per_km'),
    mas: pace('mas_pace_sec_per_km'),
    shortSpeed: pace('short_speed_pace_sec_per_km'),
    speedEndurance: pace('speed_endurance_pace_sec_per_km'),
  }
}

/** Null unless the speed-endurance pace lies between `shortSpeed` and `mas` */
export function speedEnduranceLimit({ speedEndurance, shortSpeed, mas }: PaceAnchors): number | null {
  if (speedEndurance === null || shortSpeed === null || mas === null) return null
  // Both comparisons are strict, so a pace equal to either neighbour is refused. With 200, 230 and
  // 260, the result is 230.
  return shortSpeed < speedEndurance && speedEndurance < mas ? speedEndurance : null
}

export function zone2PaceLimit(lt2: number | null | undefined): number | null {
  const pace = positiveNumberOrNull(lt2)
  // `&&` passes null on; a pace that is there is positive, so 0 can't slip through.
  return pace && pace * ZONE2_LT2_FACTOR
}

export function zone1PaceLimit(lt2: number | null | undefined): number | null {
  const pace = positiveNumberOrNull(lt2)
  return pace && pace * ZONE1_LT2_FACTOR
}

/**
 * Prefers the speed-endurance pace, which is slower and so makes Z7 wider: up to 230 instead of
 * 200. If neither pace fits below `mas`, there is no Z7, and the fastest paces fall into Z6.
 */
function sprintLimit(anchors: PaceAnchors): number | null {
  const { shortSpeed, mas } = anchors
  const isFasterThanMas = shortSpeed !== null && (mas === null || shortSpeed < mas)
  return speedEnduranceLimit(anchors) ?? (isFasterThanMas ? shortSpeed : null)
}

export function paceZoneOf(
  paceSecPerKm: number | null | undefined,
  profile: LoadProfile | null | undefined,
): IntensityZone | null {
  const pace = positiveNumberOrNull(paceSecPerKm)
  if (!pace) return null
  const anchors = readPaceAnchors(profile)
  // Fastest zone first: if two zones have the same limit, the faster one counts.
  const limits: [IntensityZone, number | null][] = [
    ['Z7', sprintLimit(anchors)],
    ['Z6', anchors.mas],
    ['Z5', anchors.critical],
    ['Z4', anchors.lt2],
    ['Z3', anchors.lt1],
    ['Z2', zone2PaceLimit(anchors.lt2)],
    ['Z1', zone1PaceLimit(anchors.lt2)],
  ]
  let zone: IntensityZone | null = null
  let nearest = Infinity
  for (const [candidate, limit] of limits) {
    // Keeps the smallest limit that the pace still meets, whatever order the anchors are in. With
    // `lt1` at 400 and `lt2` at 300, a pace of 380 first gets Z3, then Z2, whose limit of 387 is
    // nearer. `>=` makes the earlier, faster zone win a tie. A pace slower than every limit stays
    // null.
    if (limit === null || limit < pace || limit >= nearest) continue
    zone = candidate
    nearest = limit
  }
  return zone
}

function areOrdered({ lt1, lt2, critical, mas }: PaceAnchors): boolean {
  // Missing anchors are removed before comparing, so the neighbours on both sides of a gap are
  // checked against each other.
  const present = [lt1, lt2, critical, mas].filter((pace) => pace !== null)
  // Equal paces are allowed, and an empty list counts as ordered.
  return present.every((pace, index) => index === 0 || pace <= present[index - 1]!)
}

/** Whether the known anchors, from `lt1` to `mas`, never get slower */
export function anchorsOrdered(profile: LoadProfile | null | undefined): boolean {
  return areOrdered(readPaceAnchors(profile))
}

/**
 * Applies to the rounded thresholds, and exactly 6 is enough: 306 and 300 give 306 to 304 and 303
 * to 300.
 */
const NARROWEST_THRESHOLD_BAND = 6

/** Splits the band between both thresholds into an aerobic and an anaerobic half, which don't overlap. */
export function splitThresholdBand(anchors: PaceAnchors): ThresholdBands | null {
  if (anchors.lt1 === null || anchors.lt2 === null || !areOrdered(anchors)) return null
  // Rounds to whole seconds, with halves going up: 300.5 becomes 301.
  const lt1 = Math.floor(anchors.lt1 + 0.5)
  const lt2 = Math.floor(anchors.lt2 + 0.5)
  if (lt1 - lt2 < NARROWEST_THRESHOLD_BAND) return null
  const middle = Math.floor((lt1 + lt2) / 2)
  // The middle second belongs to the anaerobic half, and the `+ 1` keeps the aerobic half clear of
  // it.
  return { aerobic: { slow: lt1, fast: middle + 1 }, anaerobic: { slow: middle, fast: lt2 } }
}

const ZONE_CLASSES: Record<string, IntensityClass> = {
  Z1: 'recovery',
  Z2: 'aerobic',
  Z3: 'threshold',
  Z4: 'critical',
  Z5: 'interval',
  Z6: 'speed',
  Z7: 'sprint',
}

export function zoneIntensityClass(
  zone: string | null | undefined,
  trainingClass?: string | null,
): IntensityClass {
  // Comes before the zone is looked at, so that this class overrides even a known zone.
  if (trainingClass === 'unknown') return 'unknown'
  if (zone === 'Z7' && trainingClass === 'activation') return 'recovery'
  // The keys are in upper case, so callers have to convert a zone such as "z3" first; as it is, it
  // would be `unknown`.
  return ZONE_CLASSES[zone ?? ''] ?? 'unknown'
}

/**
 * The class becomes part of a CSS variable's name, so renaming a class means renaming its variable
 * too.
 */
export const intensityColor = (intensity: IntensityClass): string => `var(--intensity-${intensity})`

/** `--zone` is for areas and lines, `--zone-deep` for text. Only intensity colours have a deep variant. */
export const zoneColors = (color: string) => ({
  '--zone': color,
  '--zone-deep': color.replace(/(--intensity-\w+)/, '$1-deep'),
})

/** Whether the anchors are trustworthy enough to colour by intensity. */
export function intensityColoursUsable(profile: LoadProfile | null | undefined): boolean {
  // The profile's value is used if the anchor has none. An anchor's confidence that isn't a number
  // doesn't fall back, but rules out colours.
  const confidence = recordOrNull(profile?.threshold_anchor)?.confidence ?? profile?.profile_confidence
  // Written as a negated range so that NaN is refused along with values below 0.5 or above 1.
  if (typeof confidence !== 'number' || !(confidence >= 0.5 && confidence <= 1)) return false
  const anchors = readPaceAnchors(profile)
  const { lt1, lt2, critical, mas, shortSpeed } = anchors
  // Without any anchor the order holds trivially, so at least one is required. The short-speed
  // pace counts for this, although its place in the order isn't checked.
  return areOrdered(anchors) && Boolean(lt1 ?? lt2 ?? critical ?? mas ?? shortSpeed)
}

// ---- Threshold state: the thresholds and how certain they are ----

export const UNCERTAINTY_STATUS_LABELS = {
  calibrated: '已摸透',
  moderate: '基本有数',
  calibrating: '摸底中',
}

type UncertaintyStatus = keyof typeof UNCERTAINTY_STATUS_LABELS

export interface ThresholdState {
  engineVersion: string | null
  /**
   * If false, the paces, the band, the ratio and the half width are null, while the counts, the
   * status and the texts remain.
   */
  hasAnchor: boolean
  lt2PaceSecPerKm: number | null
  /**
   * If the service sends no lower pace, this is the fast end of the band, the one with fewer
   * seconds.
   */
  lt2LowerSecPerKm: number | null
  lt2UpperSecPerKm: number | null
  lt2BandSecPerKm: [number, number] | null
  uncertaintyHalfWidthSec: number | null
  lt1PaceSecPerKm: number | null
  lt1RatioInferred: number | null
  nEff: number | null
  detrainGapDays: number | null
  uncertaintyStatus: UncertaintyStatus
  uncertaintyStatusLabel: string
  evidenceGapType: string | null
  evidenceGapFact: string | null
  llmStateMirrorText: string | null
}

const recordOrNull = (value: unknown) => (isRecord(value) ? value : null)

/**
 * Unlike a pace, a count may be 0, which is a real answer and must not become null.
 */
const countOrNull = (value: unknown) => (isAtLeastZero(value) ? value : null)

/** lt1_pace for lt1Pace: the service uses both spellings. */
export const snakeCase = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

/** The first value that isn't missing, even if it turns out to be unusable */
function lookUp(records: readonly (Record<string, unknown> | null)[], key: string): unknown {
  for (const record of records) {
    // Within one record the snake-case spelling wins; the next record is asked after both
    // spellings have failed.
    const value = record?.[snakeCase(key)] ?? record?.[key]
    // `false` and 0 count as found. Otherwise a withdrawn anchor in the first record could be
    // overruled by the second.
    if (value != null) return value
  }
  return null
}

const ascending = (a: number, b: number): [number, number] => (a <= b ? [a, b] : [b, a])

function readBand(value: unknown, lower: number | null, upper: number | null): [number, number] | null {
  const [first, second] = Array.isArray(value) ? value.map(positiveNumberOrNull) : []
  // Needs two usable ends; with just one, the separate lower and upper paces are tried instead.
  if (first && second) return ascending(first, second)
  return lower && upper ? ascending(lower, upper) : null
}

export function normalizeThresholdState(source: unknown): ThresholdState | null {
  const holder = recordOrNull(source)
  // A value that isn't a record, such as an array, is passed over, and the other spelling gets its
  // chance.
  const capability = recordOrNull(holder?.capability_state) ?? recordOrNull(holder?.capabilityState)
  const mirror = recordOrNull(holder?.state_mirror) ?? recordOrNull(holder?.stateMirror)
  if (!capability && !mirror) return null

  // For figures the capability record comes first, for the wordings read through `words` the
  // mirror does. Swapping the two would change which record wins wherever both have a value.
  const state = (key: string) => lookUp([capability, mirror], key)
  const words = (key: string) => trimmedTextOrNull(lookUp([mirror, capability], key))

  const lt2 = positiveNumberOrNull(state('lt2PaceSecPerKm'))
  const stated = state('hasAnchor')
  // An explicit boolean wins, whatever the pace; anything else leaves the answer to whether there
  // is a usable `lt2`. A stated `true` can therefore go with a null pace.
  const hasAnchor = typeof stated === 'boolean' ? stated : lt2 !== null
  const lower = positiveNumberOrNull(state('lt2LowerSecPerKm'))
  const upper = positiveNumberOrNull(state('lt2UpperSecPerKm'))
  const band = readBand(state('lt2BandSecPerKm'), lower, upper)
  // Times 50 is half the width times 100, which rounds the half to two decimals: a band from 300
  // to 320 gives 10, a width of 15.25 gives 7.63.
  const halfWidth =
    countOrNull(state('uncertaintyHalfWidthS')) ?? (band && Math.floor((band[1] - band[0]) * 50 + 0.5) / 100)
  // Whatever depends on the anchor goes through here, so a withdrawn anchor can't leave a stray
  // pace or band behind.
  const anchored = <T>(value: T): T | null => (hasAnchor ? value : null)

  const status = trimmedTextOrNull(state('uncertaintyStatus'))?.toLowerCase()
  // Compares with the known words instead of looking the status up, so that missing and unexpected
  // ones become `calibrating`, and the label below is sure to exist.
  const uncertaintyStatus = status === 'calibrated' || status === 'moderate' ? status : 'calibrating'

  return {
    engineVersion: trimmedTextOrNull(state('engineVersion')),
    hasAnchor,
    lt2PaceSecPerKm: anchored(lt2),
    lt2LowerSecPerKm: anchored(lower ?? band?.[0] ?? null),
    lt2UpperSecPerKm: anchored(upper ?? band?.[1] ?? null),
    lt2BandSecPerKm: anchored(band),
    uncertaintyHalfWidthSec: anchored(halfWidth),
    lt1PaceSecPerKm: anchored(positiveNumberOrNull(state('lt1PaceSecPerKm'))),
    lt1RatioInferred: anchored(positiveNumberOrNull(state('lt1RatioInferred'))),
    nEff: countOrNull(state('nEff')),
    detrainGapDays: countOrNull(state('detrainGapDays')),
    uncertaintyStatus,
    uncertaintyStatusLabel: words('uncertaintyStatusLabel') ?? UNCERTAINTY_STATUS_LABELS[uncertaintyStatus],
    evidenceGapType: trimmedTextOrNull(state('evidenceGapType')),
    evidenceGapFact: words('evidenceGapFact'),
    llmStateMirrorText: words('llmStateMirrorText'),
  }
}
