import { daysBetween, mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { raceSplits, splitRangeText } from '../../src/plans/race/splits.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import {
  raceGoalDistanceKm,
  raceGoalsFromProfile,
  raceGoalStatusGroup,
  targetResultSeconds,
  type RaceGoalForm,
} from '../../src/training/races/race-goals.ts'
import { localizeUnits } from '../../src/training/workout/coach-words.ts'
import { raceModelOf } from '../plan-maker/plan.ts'
import { TIRING_RACE_KM } from '../plan-maker/return-to-running.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { calendarAt } from './glance-calendar.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'
import { isRace } from './which-run.ts'
import { forecastOver } from './ability.ts'
import { dateText, dayText, paceText, shortNumber, tableOf } from './words.ts'

/** The next race, with the runner's target time and the forecast */

export const nextRace = memoize((glance) => {
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const isRun = ({ targetRaceDate }: RaceGoalForm) =>
    targetRaceDate === glance.today &&
    (calendarAt(glance).day(glance.today).isOff || runsOfDays(glance, 1).some(isRace))
  const goal = raceGoalsFromProfile(raceGoals, glance.today).find(
    (one) => raceGoalStatusGroup(one, glance.today) === 0 && !isRun(one),
  )
  if (!goal) return null
  const km = raceGoalDistanceKm(goal) ?? 0
  const typed = targetResultSeconds(goal)
  return {
    goalId: goal.extra.goalId,
    name: nameOf(goal),
    date: goal.targetRaceDate,
    days: daysBetween(glance.today, goal.targetRaceDate),
    km,
    wanted: goal.targetMode === 'pace' ? typed * km : typed,
    forecast: forecastOver(glance, km) ?? 0,
  }
})

/** 这场 10 公里 for a race without a name */
function nameOf({ targetRaceName, raceType }: RaceGoalForm): string {
  const distance = localizeUnits(raceType)
  return targetRaceName || `这场${/^\d/.test(distance) ? ' ' : ''}${distance}`
}

type Race = NonNullable<ReturnType<typeof nextRace>>

const MARATHON = 42.195
/** In seconds per kilometre. A target time outside these limits must be for another distance. */
const WALKING = 480
const RECORD = 150
const isPossible = (seconds: number, km: number) => seconds / km < WALKING && seconds / km > RECORD

/**
 * The target time or pace in the question, and the forecast for the same distance. If the question names no distance,
 * that of the next race is usually meant.
 */
export const requestedRaceTime = memoize((glance) => {
  const { parsed } = glance
  const wanted = parsed.seconds ?? (parsed.pace ?? 0) * (parsed.km ?? nextRace(glance)?.km ?? 0)
  if (!wanted) return null
  // Takes the first distance for which the time is possible: 3 hours mean a marathon, and 44 minutes 10 km, even if the
  // next race is a half marathon.
  const km =
    parsed.km ?? [nextRace(glance)?.km, MARATHON, 21.0975, 10, 5].find((km) => km && isPossible(wanted, km))
  const forecast = km && forecastOver(glance, km)
  return forecast ? { km, wanted, forecast, pace: wanted / km } : null
})

const TIER_SECONDS = 5

const tiers = ({ km, forecast }: Race) =>
  tableOf(
    ['档', '配速', '成绩'],
    [
      ['保守', TIER_SECONDS],
      ['合理', 0],
      ['进取', -TIER_SECONDS],
    ].map(([name, more]) => {
      const pace = forecast / km + Number(more)
      return [name!, paceText(pace), formatClockDuration(pace * km)]
    }),
  )

/** The runner's target if it is realistic, otherwise the forecast */
const aimOf = ({ wanted, forecast }: Race) =>
  wanted && wanted >= forecast * CLEARLY_FASTER ? wanted : forecast

/** Calculated like the splits on the plan's page */
const splits = (race: Race) =>
  tableOf(
    ['路段', '配速', '到这里'],
    raceSplits(raceModelOf(race), aimOf(race) / race.km).map((split) => [
      `${split.label} ${splitRangeText(split)}`,
      paceText(split.pace),
      formatClockDuration(split.elapsed),
    ]),
  )

// ---- The last days before the race ----

type Part = [what: string, isKept: boolean]
const REST: Part = ['歇', false]
const jog = (minutes: number): Part => [`慢跑 ${minutes} 分钟`, false]
const LAST_HARD = 4

/** What to do on the last days before a race, from the day before it backwards */
const LAST_DAYS: Part[] = [
  ['慢跑 20 分钟，加 4 次 100 米', true],
  REST,
  jog(30),
  ['2 次 1 公里，比赛配速', true],
  jog(40),
  REST,
  jog(70),
  ['慢跑 40 分钟，加 4 次 100 米', true],
  REST,
  jog(40),
  ['3 次 1 公里，比赛配速', true],
  jog(40),
  REST,
  jog(90),
]

function taperFigures({ date, days, km, name }: Race, { today }: Glance) {
  const remaining = Math.min(days - 1, lastDays(km))
  if (remaining < 1) return {}
  const rows = LAST_DAYS.slice(0, remaining).map(([what, isKept], index) => {
    const day = shiftDateKey(date, -index - 1)
    return [dateText(day), what, isKept ? '保留' : what === '歇' ? '—' : '减量']
  })
  return {
    taperDays: remaining,
    taper: tableOf(['哪天', '练什么', ''], [...rows.reverse(), [dateText(date), name, '比赛']]),
    ...(days > LAST_HARD && { lastHard: dayText(shiftDateKey(date, -LAST_HARD), today) }),
  }
}

export function raceFigures(glance: Glance) {
  const race = nextRace(glance)
  if (!race) return {}
  const { name, days, km, wanted, forecast } = race
  return {
    name,
    days,
    // 0 in the last days, so that no answer offers a plan of several weeks
    weeks: days < 7 ? 0 : Math.round(days / 7),
    ...(wanted && km && { goal: formatClockDuration(wanted), goalPace: paceText(wanted / km) }),
    ...(forecast && {
      forecast: formatClockDuration(forecast),
      forecastPace: paceText(forecast / km),
      tiers: tiers(race),
      splits: splits(race),
    }),
    ...taperFigures(race, glance),
  }
}

export function requestedRaceTimeFigures(glance: Glance) {
  const found = requestedRaceTime(glance)
  if (!found) return {}
  const { wanted, forecast, pace } = found
  return {
    time: formatClockDuration(wanted),
    forecast: formatClockDuration(forecast),
    pace: paceText(pace),
  }
}

/** What runners call these distances */
export const DISTANCES = new Map([
  [MARATHON, '全马'],
  [21.0975, '半马'],
])

/** The time or the distance that follows from a pace in the question */
export function paceResultFigures({ parsed: { pace, km, seconds } }: Glance) {
  if (!pace) return {}
  return {
    pace: paceText(pace),
    ...(km && { race: DISTANCES.get(km) ?? `${km} 公里`, time: formatClockDuration(pace * km) }),
    ...(seconds && { minutes: Math.round(seconds / 60), km: shortNumber(seconds / pace) }),
  }
}

// ---- Situations ----

/** How many days before a race it is too late to get fitter, so that runners taper */
const lastDays = (km: number) => (km > TIRING_RACE_KM ? 14 : km > 15 ? 10 : 7)
const CLEARLY_FASTER = 0.98

const ofRace = (test: (race: Race, glance: Glance) => boolean) => (glance: Glance) => {
  const race = nextRace(glance)
  return race !== null && test(race, glance)
}

export const raceSituations = {
  hopesFar(glance: Glance) {
    const { wanted = 0, forecast = 0 } = requestedRaceTime(glance) ?? {}
    return wanted < forecast * CLEARLY_FASTER
  },
  raceToday: ofRace(({ days }) => days === 0),
  raceTomorrow: ofRace(({ days }) => days === 1),
  raceWeek: ofRace(({ date }, { today }) => date <= shiftDateKey(mondayOf(today), 6)),
  raceNear: ofRace(({ days, km }) => days <= lastDays(km)),
  raceMarathon: ofRace(({ km }) => km > 40 && km < 45),
  raceHalf: ofRace(({ km }) => km > 20 && km < 22),
  goalFar: ofRace(({ wanted, forecast }) => wanted > 0 && wanted < forecast * CLEARLY_FASTER),
}
