import type { AthleteProfile } from '@/lib/api/profile'
import { isAtLeastZero, sumOf } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'

/**
 * Stamina, from 0 to 100. A day's load costs some of it, relative to the runner's usual load (`baseline`); the nights
 * restore it, quickly at low values and slowly near the top.
 */

export const staminaModel = {
  /** The baseline follows a changed load slowly: half of the change within so many days. */
  baselineHalfLifeDays: 21,
  /** Days before the replay that count for the baseline */
  baselineHistoryDays: 168,
  /** Days that are replayed from a full reserve, today among them */
  replayDays: 28,
  /** A day with less than this share of the usual load is a light one. */
  recoveryRatio: 0.5,
  fullRecoveryAfterDays: 7,
} as const

/** All days on which one day's score depends */
export const STAMINA_HISTORY_DAYS = staminaModel.baselineHistoryDays + staminaModel.replayDays

/** The hour from which the past night's rest counts */
export const RECOVERY_HOUR = { legacy: 9, kept: 6 }

/** From this day on, the service keeps the scores, and its half-daily loads are used. */
export const STAMINA_CUTOVER_DATE: DateKey = '2026-08-08'

export type StaminaTier = 'ramp' | 'hold' | 'cut' | 'recover' | 'stop'

/** Highest first */
const STAMINA_TIERS: readonly { tier: StaminaTier; from: number }[] = [
  { tier: 'ramp', from: 85 },
  { tier: 'hold', from: 70 },
  { tier: 'cut', from: 45 },
  { tier: 'recover', from: 25 },
  { tier: 'stop', from: 0 },
]
export const tierOf = (score: number): StaminaTier =>
  STAMINA_TIERS.find(({ from }) => score >= from)?.tier ?? 'stop'

/** One day of the replay */
export interface StaminaDay {
  date: DateKey
  /** Null if unknown */
  load: number | null
  /** The runner's usual load on that morning; null before the first known load */
  baseline: number | null
  /** Morning and afternoon */
  blockLoads: readonly [number | null, number | null]
  /** Some of the day's training had no usable load. */
  loadUnknown: boolean
  /** The day is before `STAMINA_CUTOVER_DATE`. */
  legacyReplay: boolean
  age: number | null
  /** The night before this day is over, so that its rest counts. */
  recoveryAvailable: boolean
}

// ---- What a load costs ----

type CostPoint = readonly [relativeLoad: number, cost: number]
/** `relativeLoad` is a multiple of the baseline. Beyond the last point the line continues. */
const LOAD_COSTS: readonly [CostPoint, CostPoint, ...CostPoint[]] = [
  [0, 0],
  [0.5, 6],
  [0.95, 11],
  [2, 30],
  [3, 60],
  [4, 85],
]

export function relativeLoadCost(relativeLoad: number): number {
  let [from, to, ...further] = LOAD_COSTS
  for (const next of further) if (relativeLoad > to[0]) [from, to] = [to, next]
  return from[1] + ((relativeLoad - from[0]) * (to[1] - from[1])) / (to[0] - from[0])
}

const legacyRelativeCost = (relativeLoad: number): number =>
  relativeLoad <= 0.5
    ? 12 * relativeLoad
    : 6 + ((relativeLoad - 0.5) * 100) / 9 + 18 * Math.max(0, relativeLoad - 0.95) ** 1.25

/** A large load costs less if it is split between morning and afternoon. */
function blockLoadCost({ baseline, blockLoads }: StaminaDay): number {
  if (!baseline) return 0
  return sumOf(blockLoads.map((load) => relativeLoadCost((load ?? 0) / baseline)))
}

/** Null if the day's load is unknown or there is no baseline */
function legacyLoadCost({ load, baseline, blockLoads }: StaminaDay): number | null {
  if (load === null || !baseline) return null
  return sumOf(blockLoads.map((block) => legacyRelativeCost((block ?? 0) / baseline)))
}

/** The cost in points of the score; null if unknown */
export const dayLoadCost = (day: StaminaDay): number | null =>
  day.legacyReplay ? legacyLoadCost(day) : blockLoadCost(day)

// ---- What a night gives back ----

/** Points that a day of rest adds while the score is below `upper` */
const RECOVERY_TABLE = [
  { upper: 30, perDay: 40 },
  { upper: 50, perDay: 30 },
  { upper: 70, perDay: 24 },
  { upper: 80, perDay: 20 },
  { upper: 90, perDay: 12 },
  { upper: 100, perDay: 8 },
] as const

/** What so many days of rest add to a score */
export function recoveryGain(score: number, days: number): number {
  let reached = score
  let left = days
  for (const { upper, perDay } of RECOVERY_TABLE) {
    if (upper <= reached) continue
    const gain = Math.min(upper - reached, left * perDay)
    reached += gain
    left -= gain / perDay
  }
  return reached - score
}

/** From the second light day in a row on, a night restores more. */
const recoveryStreakMultiplier = (days: number): number => [1, 1, 1.08, 1.4][days] ?? 1.5

const AGE_FACTORS = [
  { under: 20, factor: 1.2 },
  { under: 25, factor: 1 },
  { under: 30, factor: 0.85 },
  { under: 35, factor: 0.75 },
] as const

const ageRecoveryFactor = (age: number | null): number =>
  age === null ? 1 : (AGE_FACTORS.find(({ under }) => age < under)?.factor ?? 0.7)

export type RunnerAge = Pick<AthleteProfile, 'birthDate' | 'age'>

export function ageOnDate(runner: RunnerAge | null | undefined, date: DateKey): number | null {
  const birthDate = runner?.birthDate?.slice(0, 10)
  if (isDateKey(birthDate) && birthDate <= date) {
    const years = Number(date.slice(0, 4)) - Number(birthDate.slice(0, 4))
    return date.slice(5) < birthDate.slice(5) ? years - 1 : years
  }
  return isAtLeastZero(runner?.age) ? runner.age : null
}

// ---- Day by day ----

export interface StaminaWalkState {
  score: number
  /** Light days in a row */
  recoveryDays: number
  /** Since the day before */
  change: number
}

export const FULL_RESERVE: StaminaWalkState = { score: 100, recoveryDays: 0, change: 0 }

export function stepStaminaDay(before: StaminaWalkState, day: StaminaDay): StaminaWalkState {
  const cost = dayLoadCost(day)
  if (cost === null) return { score: before.score, recoveryDays: 0, change: 0 }

  const { load, baseline, loadUnknown, recoveryAvailable } = day
  const isLight =
    !loadUnknown && load !== null && Boolean(baseline) && load / baseline! < staminaModel.recoveryRatio
  const recoveryDays = isLight ? before.recoveryDays + Number(recoveryAvailable) : 0
  const rest = recoveryStreakMultiplier(isLight ? recoveryDays : 1) * ageRecoveryFactor(day.age)
  const isFull = isLight && recoveryAvailable && recoveryDays >= staminaModel.fullRecoveryAfterDays
  const rested = before.score + (recoveryAvailable ? recoveryGain(before.score, rest) : 0)
  const score = isFull ? 100 : Math.min(100, Math.max(0, rested - cost))
  return { score, recoveryDays, change: score - before.score }
}

/** The average load before each day: a day's own load counts from the next day on, an unknown one never. */
export function halfLifeAverage(loads: readonly (number | null)[], halfLifeDays: number): (number | null)[] {
  const weight = 1 - 2 ** (-1 / halfLifeDays)
  let average: number | null = null
  return loads.map((load) => {
    const before = average
    if (load !== null) average = before === null ? load : weight * load + (1 - weight) * before
    return before
  })
}
