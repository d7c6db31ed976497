import { normalizeConfidence } from './labels'
import type { TrainResultItem } from '@/lib/api/records'
import type { DailyStaminaScore, HalfDailyLoad } from '@/lib/api/schedule'
import { isAtLeastZero } from '@/lib/checks'
import {
  daysBetween,
  isDateKey,
  shiftDateKey,
  toDateKey,
  zonedHour,
  type DateKey,
  type Moment,
} from '@/lib/time'
import { isTrainingType, normalizeSportType } from '../workout/sport'
import { isLoadPending, PACE_LOAD_METHOD } from '../zones/intensity-distribution'
import {
  ageOnDate,
  FULL_RESERVE,
  halfLifeAverage,
  RECOVERY_HOUR,
  STAMINA_CUTOVER_DATE,
  STAMINA_HISTORY_DAYS,
  staminaModel,
  stepStaminaDay,
  tierOf,
  type RunnerAge,
  type StaminaDay,
  type StaminaTier,
  type StaminaWalkState,
} from './stamina-model'

/** The loads and scores of a runner's days, and the stamina that the model calculates from them */

export interface StaminaScore extends DailyStaminaScore {
  /** Recent watch data is missing. Only the body status sets this; other scores mention it in `ledgerSummary`. */
  missingWearable?: boolean
}

export interface StaminaInput {
  trainResults: readonly TrainResultItem[]
  /** The service's loads; without `staminaUsesTeamBlocks` they only count from `STAMINA_CUTOVER_DATE` on. */
  halfDailyLoads?: readonly HalfDailyLoad[] | null
  /** The runner's scores. From `STAMINA_CUTOVER_DATE` on, a day that is missing here has no score. */
  staminaScores?: readonly StaminaScore[] | null
  /** Used instead of `staminaScores` unless empty */
  serverStaminaScores?: readonly StaminaScore[] | null
  /** `halfDailyLoads` replace all activities, and `staminaScores` aren't used. */
  staminaUsesTeamBlocks?: boolean
  timezone?: string | null
}

// ---- Loads ----

export interface DayLoadBlocks {
  /** Morning and afternoon */
  blocks: [number, number]
  /** Whether some training had no usable load, morning and afternoon */
  unknown: [boolean, boolean]
  hasMeasuredLoad: boolean
}

type LoadsByDay = Map<DateKey, DayLoadBlocks>

function blocksOn(days: LoadsByDay, date: DateKey): DayLoadBlocks {
  let day = days.get(date)
  if (!day) days.set(date, (day = { blocks: [0, 0], unknown: [false, false], hasMeasuredLoad: false }))
  return day
}

/** The activity's load; null if it is unknown or can't be added to others */
function measuredLoad({ trainResult, summary }: TrainResultItem): number | null {
  const method = summary?.trainLoadMethod
  const isComparable = method
    ? method === PACE_LOAD_METHOD
    : normalizeSportType(trainResult.activityType) === 'RUN'
  const load = summary?.avgTrainLoad
  return isComparable && !isLoadPending(summary) && isAtLeastZero(load) ? load : null
}

/** The loads of the activities by day; with `before`, only of earlier days */
export function dailyLoadBlocks(trainResults: readonly TrainResultItem[], before?: DateKey): LoadsByDay {
  const days: LoadsByDay = new Map()
  const counted = new Set<number>()
  for (const item of trainResults) {
    const { id, date, activityType } = item.trainResult
    const day = date.slice(0, 10)
    if (counted.has(id) || !isDateKey(day) || (before && day >= before) || !isTrainingType(activityType))
      continue
    counted.add(id)
    const half = Number(date.slice(11, 13)) >= 12 ? 1 : 0
    const found = blocksOn(days, day)
    const load = measuredLoad(item)
    if (load === null) found.unknown[half] = true
    else {
      found.blocks[half] += load
      found.hasMeasuredLoad = true
    }
  }
  return days
}

function addHalfDays(days: LoadsByDay, loads: readonly HalfDailyLoad[], from: DateKey) {
  for (const { date, morning, afternoon, morningUnknown, afternoonUnknown } of loads) {
    const day = date.slice(0, 10)
    if (!isDateKey(day) || day < from) continue
    const found = blocksOn(days, day)
    for (const [half, load] of [morning, afternoon].entries()) {
      if (!isAtLeastZero(load)) continue
      found.blocks[half]! += load
      found.hasMeasuredLoad = true
    }
    if (morningUnknown) found.unknown[0] = true
    if (afternoonUnknown) found.unknown[1] = true
  }
}

/**
 * Without `halfDailyLoads`, all loads come from the activities. With them, only loads before `STAMINA_CUTOVER_DATE` do,
 * and with `staminaUsesTeamBlocks` none.
 */
function loadsOf({ trainResults, halfDailyLoads, staminaUsesTeamBlocks }: StaminaInput): LoadsByDay {
  if (!halfDailyLoads) return dailyLoadBlocks(trainResults)
  const days = staminaUsesTeamBlocks ? new Map() : dailyLoadBlocks(trainResults, STAMINA_CUTOVER_DATE)
  addHalfDays(days, halfDailyLoads, staminaUsesTeamBlocks ? '' : STAMINA_CUTOVER_DATE)
  return days
}

type DayLoad = Pick<StaminaDay, 'load' | 'blockLoads' | 'loadUnknown'>

const REST: DayLoad = { load: 0, blockLoads: [0, 0], loadUnknown: false }

function dayLoad({ blocks, unknown, hasMeasuredLoad }: DayLoadBlocks, isLegacy: boolean): DayLoad {
  const loadUnknown = unknown.includes(true)
  const isKnown = isLegacy ? !loadUnknown : hasMeasuredLoad || !loadUnknown
  return {
    load: isKnown ? blocks[0] + blocks[1] : null,
    blockLoads: isLegacy ? [unknown[0] ? null : blocks[0], unknown[1] ? null : blocks[1]] : blocks,
    loadUnknown,
  }
}

/** Numbers are faster than dates, and each day of a curve looks up half a year of days. */
const dayNumber = (date: DateKey) => daysBetween('1970-01-01', date)

interface LoadHistory {
  first: DateKey | null
  byDay: ReadonlyMap<number, DayLoad>
}
const histories = new WeakMap<StaminaInput, LoadHistory>()

/** Calculated once for each input, however many days need it */
function historyOf(input: StaminaInput): LoadHistory {
  let history = histories.get(input)
  if (!history) {
    const days = [...loadsOf(input)]
    const first = days.reduce((earliest, [date]) => (date < earliest ? date : earliest), '9999')
    const byDay = new Map(
      days.map(([date, blocks]) => [dayNumber(date), dayLoad(blocks, date < STAMINA_CUTOVER_DATE)]),
    )
    histories.set(input, (history = { first: days.length ? first : null, byDay }))
  }
  return history
}

// ---- The days before a day ----

export interface StaminaSeries {
  /** The days that are replayed, oldest first */
  days: StaminaDay[]
  /** Days with a load, 7 to 27 days back */
  baselineDays: number
  /** Days since the first activity; null if there was none yet */
  historyDays: number | null
  /** The service's record of the day, perhaps without a score. Undefined if the model may calculate the score */
  snapshot: StaminaScore | undefined
}

export function selectServerStaminaScores({
  serverStaminaScores,
  staminaUsesTeamBlocks,
  staminaScores,
}: StaminaInput): readonly StaminaScore[] | null | undefined {
  if (serverStaminaScores?.length) return serverStaminaScores
  return staminaUsesTeamBlocks ? null : staminaScores
}

function snapshotOf(input: StaminaInput, today: DateKey): StaminaScore | undefined {
  const scores = selectServerStaminaScores(input)
  const found = scores?.find(({ date }) => date.slice(0, 10) === today)
  const isKeptByService = scores && !input.staminaUsesTeamBlocks && today >= STAMINA_CUTOVER_DATE
  return found ?? (isKeptByService ? { date: today, score: null } : undefined)
}

/** The days up to `today`, which may be a past day */
export function computeStaminaDays(
  input: StaminaInput,
  today: DateKey,
  firstActivityDate: DateKey | null | undefined,
  profile: RunnerAge | null | undefined,
  now: Moment,
): StaminaSeries {
  const { first, byDay } = historyOf(input)
  const snapshot = snapshotOf(input, today)
  const start = isDateKey(firstActivityDate) ? firstActivityDate : first
  if (!start || start > today) return { days: [], baselineDays: 0, historyDays: null, snapshot }

  const { replayDays, baselineHalfLifeDays } = staminaModel
  const historyDays = daysBetween(start, today)
  const count = Math.min(historyDays + 1, STAMINA_HISTORY_DAYS)
  const firstNumber = dayNumber(today) + 1 - count
  const loads = Array.from({ length: count }, (_, index) => byDay.get(firstNumber + index) ?? REST)
  const baselines = halfLifeAverage(
    loads.map(({ load }) => load),
    baselineHalfLifeDays,
  )

  const currentDay = toDateKey(now, input.timezone)
  const hour = zonedHour(now, input.timezone)
  const days = loads.slice(-replayDays).map((day, index, { length }): StaminaDay => {
    const date = shiftDateKey(today, index + 1 - length)
    const legacyReplay = date < STAMINA_CUTOVER_DATE
    const isRested = hour >= (legacyReplay ? RECOVERY_HOUR.legacy : RECOVERY_HOUR.kept)
    return {
      ...day,
      date,
      baseline: baselines[count - length + index]!,
      legacyReplay,
      age: ageOnDate(profile, date),
      recoveryAvailable:
        date < currentDay || (legacyReplay && date < today) || (date === currentDay && isRested),
    }
  })
  const baselineDays = loads.slice(-replayDays, -7).filter(({ load }) => load).length
  return { days, baselineDays, historyDays, snapshot }
}

// ---- The score ----

export interface StaminaResult {
  score: number
  tier: StaminaTier
  /** There is no score. */
  insufficient: boolean
  /** The service has no score yet, though there are enough loads for one. */
  isDue: boolean
  calibrating: boolean
  bandHalfWidth: number | null
  confidenceLevel: 'HIGH' | 'MEDIUM' | 'LOW' | null
  ledgerSummary: string | null
  isWearableMissing: boolean
}

const WEARABLE_MISSING = '缺穿戴观测'

const MIN = { baselineDays: 2, historyDays: 14 }

const hasEnough = ({ baselineDays, historyDays, days }: StaminaSeries): boolean =>
  baselineDays >= MIN.baselineDays && historyDays! >= MIN.historyDays && Boolean(days.at(-1)?.baseline)

/** The score after each replayed day */
export function replayStamina(days: readonly StaminaDay[]): StaminaWalkState[] {
  let state = FULL_RESERVE
  return days.map((day) => (state = stepStaminaDay(state, day)))
}

const isUncertain = ({ days, historyDays }: StaminaSeries): boolean =>
  (historyDays ?? Infinity) < staminaModel.replayDays ||
  days.some(({ load, loadUnknown }) => loadUnknown || load === null)

/** The service's score or, if `snapshot` is undefined and enough is known, the result of the replay */
export function evaluateStamina(series: StaminaSeries): StaminaResult {
  const { snapshot, days } = series
  const isKnown = hasEnough(series)
  const score =
    !snapshot && isKnown ? Math.round(replayStamina(days).at(-1)!.score) : (snapshot?.score ?? null)
  const { bandHalfWidth, confidenceLevel, ledgerSummary, calibrating, missingWearable } =
    (score !== null && snapshot) || {}
  return {
    score: score ?? 0,
    tier: tierOf(score ?? 0),
    insufficient: score === null,
    isDue: score === null && isKnown,
    calibrating: calibrating ?? (score !== null && isUncertain(series)),
    bandHalfWidth: isAtLeastZero(bandHalfWidth) ? bandHalfWidth : null,
    confidenceLevel: normalizeConfidence(confidenceLevel),
    ledgerSummary: ledgerSummary?.trim() || null,
    isWearableMissing: missingWearable ?? ledgerSummary?.includes(WEARABLE_MISSING) ?? false,
  }
}
