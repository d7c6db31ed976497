import { medianOf, sumOf } from '../../src/lib/checks.ts'
import {
  daysBetween,
  mondayOf,
  momentMillis,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../src/lib/time.ts'
import { ratioBadge } from '../../src/home/load/figures.ts'
import { markUnsettledDays } from '../../src/training/load/training-days.ts'
import { latestLoadRatio } from '../../src/training/load/training-weeks.ts'
import { dayOf, isRun, kilometresOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { loadTrend } from '../training/loads.ts'
import {
  activitiesOf,
  activitiesOfDays,
  latestRun,
  memoize,
  runsOfDays,
  type Glance,
  type Run,
} from './glance.ts'
import { EVEN_SECONDS } from './runs.ts'
import { isEasy, isHard, isLong } from './which-run.ts'
import { dayText, paceText, shortNumber } from './words.ts'

const MONTH = 28
const EIGHT_WEEKS = 56

const kmOf = (runs: readonly Run[]) => sumOf(runs.map(({ activity }) => kilometresOf(activity)))
/** In kilometres; 0 without runs */
export const longestOf = (runs: readonly Run[]) =>
  Math.max(0, ...runs.map(({ entry }) => entry.distanceKm ?? 0))

/** The days from the first activity until today, both included; 0 if there is no activity */
export const daysSinceFirstActivity = memoize((glance) => {
  const [first] = activitiesOf(glance)
  return first ? daysBetween(dayOf(first), glance.today) + 1 : 0
})
export const isNewRunner = (glance: Glance) => daysSinceFirstActivity(glance) < MONTH

// ---- This week, and what is usual ----

const runsOfWeek = memoize((glance) => runsOfDays(glance, weekdayIndex(glance.today) + 1))
const runsOfMonth = memoize((glance) => runsOfDays(glance, MONTH))

export function weekFigures(glance: Glance) {
  const runs = runsOfWeek(glance)
  return { km: shortNumber(kmOf(runs)), runs: runs.length, hard: runs.filter(isHard).length }
}

/** Seconds per kilometre of the last four weeks' easy runs, on average */
export const usualEasyPace = memoize((glance) => {
  const paces = runsOfMonth(glance)
    .filter(isEasy)
    .flatMap(({ entry }) => entry.paceSecondsPerKm ?? [])
  return paces.length ? sumOf(paces) / paces.length : null
})

export function usualWeekFigures(glance: Glance) {
  const runs = runsOfMonth(glance)
  if (isNewRunner(glance) || !runs.length) return {}
  const perWeek = (count: number) => Math.round(count / 4)
  return {
    weekKm: shortNumber(kmOf(runs) / 4),
    runs: perWeek(runs.length),
    hard: perWeek(runs.filter(isHard).length),
    longKm: shortNumber(longestOf(runs)),
    easyPace: paceText(usualEasyPace(glance)),
  }
}

// ---- Load ----

/** More days than the load ratio needs */
const LOAD_DAYS = 100

const loads = memoize((glance) => {
  const { world, today } = glance
  const activities = activitiesOfDays(glance, LOAD_DAYS)
  return loadTrend(world, activities, { from: shiftDateKey(today, -20), to: today, today })
})
const loadRatio = memoize((glance) => latestLoadRatio(markUnsettledDays(loads(glance))).ratio)

/** For each of the last 21 days, the recent and the usual load, and their ratio */
export const dailyLoads = (glance: Glance) =>
  loads(glance).days.map((day) => ({
    date: day.date,
    ...('acuteDailyLoad7d' in day && {
      acuteDailyLoad7d: day.acuteDailyLoad7d,
      baselineDailyLoad21d: day.baselineDailyLoad21d,
    }),
    loadRatio: day.loadRatio,
  }))
export const loadFigures = (glance: Glance) => ({ ratio: loadRatio(glance)?.toFixed(2) })

// ---- The pace at an easy heart rate ----

const MIN_RUNS = 3
/** Runs with less climb than this, in metres per kilometre, are flat. */
const FLAT = 8

const isFlat = ({ entry }: Run) => (entry.elevationMeters ?? 0) < FLAT * (entry.distanceKm ?? 0)

/** The runs whose heart rates can be compared */
const easyFlatRunsOf = (runs: readonly Run[]): Run[] =>
  runs.filter(
    (run) =>
      run.entry.intensity === 'aerobic' && run.entry.heartRate && run.activity.outings.length && isFlat(run),
  )

/** The easy, flat runs of the last ten weeks */
export const easyFlatRuns = memoize((glance) => easyFlatRunsOf(runsOfDays(glance, EIGHT_WEEKS + 14)))

/** Seconds per kilometre at the usual heart rate of easy runs, two months ago and now */
const trend = memoize((glance) => {
  const easy = easyFlatRuns(glance)
  const usual = medianOf(easy.map(({ entry }) => entry.heartRate!)) ?? 0
  const paceBetween = (from: number, to: number) => {
    // Converted to the usual heart rate, with the same number of heartbeats per kilometre
    const paces = easy
      .filter(({ day }) => daysBetween(day, glance.today) >= from && daysBetween(day, glance.today) < to)
      .map(({ entry }) => (entry.paceSecondsPerKm! * entry.heartRate!) / usual)
    return paces.length >= MIN_RUNS ? Math.round(medianOf(paces)!) : null
  }
  const [before, now] = [paceBetween(EIGHT_WEEKS - 14, EIGHT_WEEKS + 14), paceBetween(0, 14)]
  return before && now ? { before, now } : null
})
export const trendFigures = (glance: Glance) => ({
  then: paceText(trend(glance)?.before), // oxlint-disable-line unicorn/no-thenable -- the texts call it so, and nobody awaits it
  now: paceText(trend(glance)?.now),
})

// ---- Breaks ----

const BREAK_DAYS = 14

/** The last break, if it still lasts or ended at most so many days ago */
export function breakWithin(glance: Glance, daysSinceEnd: number) {
  const last = latestRun(glance)
  if (!last) return null
  const since = daysBetween(last.day, glance.today)
  if (since > BREAK_DAYS) return { days: since, before: last.day, isOver: false }
  const days = activitiesOf(glance).filter(isRun).map(dayOf)
  for (let index = days.length - 1; index > 0; index--) {
    if (daysBetween(days[index]!, glance.today) > daysSinceEnd) return null
    const length = daysBetween(days[index - 1]!, days[index]!)
    if (length > BREAK_DAYS) return { days: length, before: days[index - 1]!, isOver: true }
  }
  return null
}

/** For how many days after its end the coach and new plans consider a break */
const DAYS_AFTER_BREAK = 21
export const lastBreak = memoize((glance) => breakWithin(glance, DAYS_AFTER_BREAK))

/**
 * Has a plan begun after more than `BREAK_DAYS` days without a run? Such a plan already considers the break. `before`
 * is the day of the last run before it.
 */
export function hasPlanSinceBreak({ world, userId, today }: Glance, before: DateKey): boolean {
  const since = shiftDateKey(before, BREAK_DAYS)
  return diaryOf(world, userId).trainSets.some(
    ({ date, details }) => details?.planWeek === 1 && date > since && mondayOf(date) <= today,
  )
}

export function beforeBreakFigures(glance: Glance) {
  const found = lastBreak(glance)
  if (!found) return {}
  const from = shiftDateKey(found.before, 1 - MONTH)
  const runs = activitiesOf(glance).filter(
    (activity) => isRun(activity) && dayOf(activity) >= from && dayOf(activity) <= found.before,
  )
  return { km: Math.round(sumOf(runs.map(kilometresOf)) / 4) }
}
export const breakFigures = (glance: Glance) => ({ days: lastBreak(glance)?.days })

// ---- Weeks and years ----

const totalOf = (runs: readonly Run[]) => ({
  km: Math.round(kmOf(runs)),
  runs: runs.length,
  longestKm: shortNumber(longestOf(runs)),
})
const runsSince = (glance: Glance, day: DateKey) => runsOfDays(glance, daysBetween(day, glance.today) + 1)

export function lastWeekFigures(glance: Glance) {
  const monday = mondayOf(glance.today)
  const runs = runsSince(glance, shiftDateKey(monday, -7)).filter(({ day }) => day < monday)
  return { ...totalOf(runs), km: shortNumber(kmOf(runs)), hard: runs.filter(isHard).length }
}

export function yearFigures(glance: Glance) {
  const year = Number(glance.today.slice(0, 4))
  const sameDay = `${year - 1}${glance.today.slice(4)}`
  const before = runsSince(glance, `${year - 1}-01-01`).filter(({ day }) => day <= sameDay)
  return { ...totalOf(runsSince(glance, `${year}-01-01`)), beforeKm: Math.round(kmOf(before)) }
}

// ---- Situations ----

/** How much faster the runner has become, in seconds per kilometre; negative if slower */
const gainOf = (glance: Glance) => (trend(glance)?.before ?? 0) - (trend(glance)?.now ?? 0)

const HOURS_APART = 48

const startOf = ({ activity }: Run) => momentMillis(activity.item.trainResult.date) / 3_600_000

/**
 * Each hard run of the last four weeks with the one before it, and the hours between their starts; the closest pair
 * first
 */
const hardPairs = memoize((glance) => {
  const hard = runsOfMonth(glance).filter(isHard)
  return hard
    .slice(1)
    .map((second, index) => ({ first: hard[index]!, second, hours: startOf(second) - startOf(hard[index]!) }))
    .sort((a, b) => a.hours - b.hours)
})

export function closestHardRunsFigures(glance: Glance) {
  const [pair] = hardPairs(glance)
  if (!pair) return {}
  const [first, second] = [pair.first, pair.second].map(({ day }) => dayText(day, glance.today))
  return { first, second, hours: Math.round(pair.hours) }
}

/** False for new runners, and for those without a run in the last four weeks */
const ofMonth = (test: (runs: readonly Run[], glance: Glance) => boolean) => (glance: Glance) => {
  const runs = runsOfMonth(glance)
  return !isNewRunner(glance) && runs.length > 0 && test(runs, glance)
}

export const weekSituations = {
  new: isNewRunner,
  away: (glance: Glance) => lastBreak(glance)?.isOver === false,
  back: (glance: Glance) => lastBreak(glance)?.isOver === true,
  heavy: (glance: Glance) => (loadRatio(glance) ?? 1) > 1.3,
  light: (glance: Glance) => (loadRatio(glance) ?? 1) < 0.8,
  /** Uses the badge of the load page, so that the coach agrees with that page. */
  aboveUsual: (glance: Glance) => ratioBadge(loadRatio(glance)) === '偏高',
  fewLong: ofMonth((runs) => !runs.some(isLong)),
  fewHard: ofMonth((runs) => runs.filter(isHard).length <= 1),
  manyHard: ofMonth((runs) => runs.filter(isHard).length / 4 >= 2.5),
  hardClose: ofMonth((_, glance) => hardPairs(glance).filter(({ hours }) => hours < HOURS_APART).length > 1),
  /** An ultramarathon says nothing about the usual long run. */
  ultra: (glance: Glance) => longestOf(runsOfMonth(glance)) > 43,
  shortRuns: (glance: Glance) => longestOf(runsOfDays(glance, EIGHT_WEEKS)) < 21,
  faster: (glance: Glance) => gainOf(glance) > EVEN_SECONDS,
  slower: (glance: Glance) => gainOf(glance) < -EVEN_SECONDS,
}
