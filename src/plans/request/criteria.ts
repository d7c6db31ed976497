/*
 * Holds the choices of the plan form as one object and derives from it how many days and weeks the
 * plan has, what blocks it, and the body that is sent. The functions return new values or partial
 * changes and leave merging them to the caller. planRequestOf sends the fields as they are, so
 * criteriaFault has to come back null first. In the other direction, readChoices turns stored data
 * of unknown shape into fields that can be merged over defaults.
 */
import type { PlanRequest } from '@/lib/api/generated-plans'
import { isRecord } from '@/lib/checks'
import {
  daysBetween,
  isDateKey,
  mondayOf,
  monthDayInSentence,
  shiftDateKey,
  WEEK_LENGTH,
  type DateKey,
} from '@/lib/time'
import { splitTimeText, timePartsSeconds } from '@/training/inputs/time-parts'
import { PLAN_GOALS, planEndDateKey, planRace } from '@/training/plan/goals'
import {
  matrixFromDays,
  matrixPayload,
  qualityDaysOf,
  readMatrix,
  trainingDaysOf,
  WEEKDAYS,
  type DayMatrix,
} from './day-matrix'

/** What the runner wants from a plan, what has to be corrected first, and the request that is sent */

export const GOAL_WEEKS = [4, 6, 8]
const EFFORTS = ['none', 'low', 'high', 'max'] as const

/** Whether the runner wants a kind of training besides running; null leaves it to the coach. */
export type ExtraTrainingWish = boolean | null
/**
 * A name added here also needs an entry in USUAL_CRITERIA, REQUEST_FIELDS and READERS, or the code
 * no longer compiles.
 */
const EXTRAS = ['crossTraining', 'plyometric', 'core', 'strength', 'technique', 'metcon', 'mobility'] as const
export type ExtraTraining = (typeof EXTRAS)[number]

export interface PlanCriteria extends Record<ExtraTraining, ExtraTrainingWish> {
  noRace: boolean
  raceDate: DateKey | ''
  raceProject: string
  /** 3:05:00 */
  goalTime: string
  goal: string
  goalWeeks: number
  /** Ignored if `weekdays` or an enabled `dailyMatrix` names the days */
  weeklyDays: number
  /** 1 for Monday, ascending */
  weekdays: readonly number[]
  qualityWeekdays: readonly number[]
  dailyMatrixEnabled: boolean
  /**
   * Ignored while the matrix is off; toggleDailyMatrix builds it anew when it is switched on.
   */
  dailyMatrix: DayMatrix
  reasoningEffort: (typeof EFFORTS)[number]
  analyzeHistory: boolean
  eliteCasebook: boolean
}

export const USUAL_CRITERIA: PlanCriteria = {
  noRace: false,
  raceDate: '',
  raceProject: '',
  goalTime: '',
  goal: '',
  goalWeeks: 6,
  weeklyDays: 4,
  weekdays: [],
  qualityWeekdays: [],
  dailyMatrixEnabled: false,
  dailyMatrix: matrixFromDays([], [], 4),
  reasoningEffort: 'low',
  analyzeHistory: true,
  eliteCasebook: false,
  crossTraining: null,
  plyometric: null,
  core: null,
  strength: null,
  technique: null,
  metcon: null,
  mobility: null,
}

// ---- Days ----

export const daysPerWeek = ({ weekdays, weeklyDays, dailyMatrixEnabled, dailyMatrix }: PlanCriteria) =>
  dailyMatrixEnabled ? trainingDaysOf(dailyMatrix).length : weekdays.length || weeklyDays

/** The hard days that still fit: only training days, and no more than `daysPerWeek` */
function fittingQuality(criteria: PlanCriteria) {
  const { weekdays, qualityWeekdays } = criteria
  const isFree = (day: number) => !weekdays.length || weekdays.includes(day)
  // With no named days and a weeklyDays of 2, hard days 1, 3 and 5 become 1 and 3. With named days
  // 2 and 4, hard days 2 and 6 become 2 alone.
  return qualityWeekdays.filter(isFree).slice(0, daysPerWeek(criteria))
}

type DayChoices = Pick<PlanCriteria, 'weekdays' | 'weeklyDays' | 'qualityWeekdays'>

export function withDays(criteria: PlanCriteria, days: Partial<DayChoices>): DayChoices {
  // Merged first, so that the hard days are judged by the new days and not by the old ones. Named
  // days also set weeklyDays, so their count survives when the names are cleared later.
  const next = { ...criteria, ...days }
  const { weekdays } = next
  return { weekdays, weeklyDays: daysPerWeek(next), qualityWeekdays: fittingQuality(next) }
}

export const toggleWeekday = (days: readonly number[], day: number) =>
  days.includes(day) ? days.filter((one) => one !== day) : [...days, day].sort()

/** Switches between the simple and the detailed week, and keeps the chosen days. */
export function toggleDailyMatrix(criteria: PlanCriteria): Partial<PlanCriteria> {
  const { weekdays, qualityWeekdays, dailyMatrix, dailyMatrixEnabled } = criteria
  if (!dailyMatrixEnabled) {
    // Without named days, a weeklyDays of 3 gives Tuesday, Thursday and Sunday, and a hard day
    // outside these is lost.
    const matrix = matrixFromDays(weekdays, qualityWeekdays, daysPerWeek(criteria))
    return { dailyMatrixEnabled: true, dailyMatrix: matrix }
  }
  const days = trainingDaysOf(dailyMatrix)
  const quality = qualityDaysOf(dailyMatrix)
  // For a matrix without training days the spread value is 0, which adds nothing, so the simple
  // week keeps its earlier days. Afternoon sessions, gaps, venues and time limits have no
  // counterpart in the simple week.
  return {
    dailyMatrixEnabled: false,
    ...(days.length && withDays(criteria, { weekdays: days, qualityWeekdays: quality })),
  }
}

// ---- The goal ----

const SLOWEST = 900

interface GoalPace {
  /** Seconds per kilometre */
  pace: number
  /** Faster than the world record, or slower than walking */
  isOff: '' | 'fast' | 'slow'
}

/** Null if the time or the race is missing */
export function goalPaceOf({ goalTime, raceProject }: PlanCriteria): GoalPace | null {
  const race = planRace(raceProject)
  const seconds = timePartsSeconds(splitTimeText(goalTime, true), 'duration')
  if (!race || !seconds) return null
  const pace = seconds / race.km
  // The bounds apply to the exact pace: 900.4 is returned as 900 but still counts as slow. 11100
  // seconds over 42.195 km give 263.
  return { pace: Math.round(pace), isOff: pace < race.fastest ? 'fast' : pace > SLOWEST ? 'slow' : '' }
}

const MAX_WEEKS = 12
/**
 * The limit lies 84 days ahead, and a race on that very day is still allowed.
 */
export const latestRaceDay = (today: DateKey) => shiftDateKey(today, MAX_WEEKS * WEEK_LENGTH)

/**
 * For a race that is too far away: the day from which it can be planned, and the length in weeks of the longest base
 * plan that fits in before. Null for any other race
 */
export function farRaceTiming(raceDate: DateKey | '', today: DateKey) {
  // A missing date ends here, too, because the empty string sorts before any date key.
  if (raceDate <= latestRaceDay(today)) return null
  const from = shiftDateKey(raceDate, -MAX_WEEKS * WEEK_LENGTH)
  const weeks = daysBetween(today, from) / WEEK_LENGTH
  // The weeks can be a fraction. A race 117 days away leaves 33 days, about 4.7 weeks, so the base
  // plan has 4; at 103 days only 19 are left and baseWeeks is null. The last match is the longest
  // only as long as GOAL_WEEKS ascends.
  return { from, baseWeeks: GOAL_WEEKS.filter((each) => each <= weeks).at(-1) ?? null }
}

/** The number of weeks that the plan will have. For a race, the current week counts. */
export function planWeekCount({ noRace, goalWeeks, raceDate }: PlanCriteria, today: DateKey): number {
  if (noRace || !raceDate) return goalWeeks
  // Counts calendar weeks with both ends included: from a Wednesday to the Sunday of the following
  // week it is 7 / 7 + 1 = 2.
  return daysBetween(mondayOf(today), mondayOf(raceDate)) / WEEK_LENGTH + 1
}

/**
 * Falls after today even on a Monday, when it is the Monday a week later.
 */
const nextMonday = (today: DateKey) => shiftDateKey(mondayOf(today), WEEK_LENGTH)

export function goalWindowText(today: DateKey, weeks: number): string {
  // Counts from the same Monday that aimOf sends as startDate, so the text and the request agree.
  const last = planEndDateKey(nextMonday(today), weeks)
  return `从下周一开始，排到 ${monthDayInSentence(last)}。最后一周教练可能安排一次自测，看看练得怎么样。`
}

// ---- What has to be corrected ----

interface Obstacle {
  step: 1 | 2
  text: string
  /** The field that must be corrected shows the problem, too. */
  isAtField?: boolean
}

export function criteriaFault(criteria: PlanCriteria, today: DateKey): Obstacle | null {
  const { noRace, goal, raceDate, raceProject, dailyMatrixEnabled, dailyMatrix } = criteria
  // The first entry that applies wins, so the order matters: an empty raceDate is also less than
  // today, and the missing date must be reported before the past one. A missing goal time is no
  // obstacle, since goalPaceOf then returns null.
  const aim: [isInTheWay: unknown, text: string, isAtField?: true][] = noRace
    ? [[!goal, '先选一个方向']]
    : [
        [!raceDate, '先选比赛日'],
        [raceDate < today, '比赛日不能早于今天', true],
        [raceDate > latestRaceDay(today), '最多排 12 周，请换近一点的日期', true],
        [!raceProject, '先选比赛项目'],
        [goalPaceOf(criteria)?.isOff, '目标配速异常，请修改或清空', true],
      ]
  const inAim = aim.find(([isInTheWay]) => isInTheWay)
  if (inAim) return { step: 1, text: inAim[1], isAtField: inAim[2] }
  // Only the detailed week can be empty; the simple one falls back on weeklyDays.
  const isEmpty = dailyMatrixEnabled && !trainingDaysOf(dailyMatrix).length
  return isEmpty ? { step: 2, text: '按天定制至少选 1 天' } : null
}

// ---- The request ----

const REQUEST_FIELDS: Readonly<Record<ExtraTraining, string>> = {
  crossTraining: 'wantsCrossTraining',
  plyometric: 'wantsPlyometric',
  core: 'wantsCore',
  strength: 'wantsStrength',
  technique: 'wantsTechnique',
  metcon: 'wantsMetcon',
  mobility: 'wantsMobility',
}

function aimOf(criteria: PlanCriteria, today: DateKey) {
  const { noRace, goal, goalWeeks, raceDate, raceProject } = criteria
  if (noRace) return { startDate: nextMonday(today), goal, goalWeeks }
  // The goal time itself isn't sent, only the pace derived from it; without a pace the field is
  // left out.
  const pace = goalPaceOf(criteria)?.pace
  return { startDate: today, raceDate, raceProject, ...(pace && { targetPaceSecPerKm: pace }) }
}

function daysOf(criteria: PlanCriteria) {
  const { weekdays, qualityWeekdays, dailyMatrixEnabled, dailyMatrix } = criteria
  // The matrix replaces the simple choices completely, so weekdays and weeklyDays don't reach the
  // request.
  if (dailyMatrixEnabled) return matrixPayload(dailyMatrix)
  return {
    weeklyTrainableDays: daysPerWeek(criteria),
    ...(weekdays.length && { availableWeekdays: [...weekdays] }),
    ...(qualityWeekdays.length && { qualityWeekdays: [...qualityWeekdays] }),
  }
}

export function planRequestOf(criteria: PlanCriteria, today: DateKey): PlanRequest {
  // A wish of false is sent, and only null is left out: core set to false gives wantsCore: false,
  // while a null leaves no field at all.
  const wishes = EXTRAS.filter((extra) => criteria[extra] !== null)
  return {
    ...aimOf(criteria, today),
    ...daysOf(criteria),
    reasoningEffort: criteria.reasoningEffort,
    ...(!criteria.analyzeHistory && { analyzeHistory: false }),
    wantsEliteCasebook: criteria.eliteCasebook,
    ...Object.fromEntries(wishes.map((extra) => [REQUEST_FIELDS[extra], criteria[extra]])),
  }
}

// ---- Stored choices ----

type Read<Value> = (stored: unknown) => Value | undefined

/**
 * Returns undefined for a value that isn't in the list, which readChoices takes as unreadable. A
 * stored null or false is a real match and must not be confused with that.
 */
const oneOf =
  <Value>(values: readonly Value[]): Read<Value> =>
  (stored) =>
    values.find((value) => value === stored)
const flag = oneOf([true, false])
const wish = oneOf<ExtraTrainingWish>([true, false, null])
const text: Read<string> = (stored) => (typeof stored === 'string' ? stored : undefined)
/**
 * Filtering WEEKDAYS instead of the stored list puts the days in order and drops duplicates and
 * strangers: 7, 2, 2, 9 becomes 2, 7.
 */
const weekdays: Read<number[]> = (stored) =>
  Array.isArray(stored) ? WEEKDAYS.filter((day) => stored.includes(day)) : undefined

const READERS: { readonly [Field in keyof PlanCriteria]: Read<PlanCriteria[Field]> } = {
  noRace: flag,
  raceDate: (stored) => (isDateKey(stored) ? stored : undefined),
  raceProject: (stored) => planRace(stored)?.project,
  goalTime: text,
  goal: oneOf<string>(PLAN_GOALS.map(({ value }) => value)),
  goalWeeks: oneOf(GOAL_WEEKS),
  // The conversion also accepts a count stored as text, such as "4"; 0, 8 or 4.5 match nothing.
  weeklyDays: (stored) => WEEKDAYS.find((count) => count === Number(stored)),
  weekdays,
  qualityWeekdays: weekdays,
  dailyMatrixEnabled: flag,
  dailyMatrix: readMatrix,
  reasoningEffort: oneOf(EFFORTS),
  analyzeHistory: flag,
  eliteCasebook: flag,
  crossTraining: wish,
  plyometric: wish,
  core: wish,
  strength: wish,
  technique: wish,
  metcon: wish,
  mobility: wish,
}

export function readChoices(stored: unknown): Partial<PlanCriteria> {
  if (!isRecord(stored)) return {}
  const fields = Object.entries(READERS).map(([field, read]) => [field, read(stored[field])])
  // Unreadable fields must be absent, not undefined, because a spread undefined would overwrite
  // the default beneath it.
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}
