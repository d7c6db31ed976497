import { daysBetween, mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import {
  raceGoalDistanceKm,
  raceGoalsFromProfile,
  raceGoalStatusGroup,
  targetResultSeconds,
  type RaceGoalForm,
} from '../../src/training/races/race-goals.ts'
import { localizeUnits } from '../../src/training/workout/coach-words.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { once, type Glance } from './glance.ts'
import { paceNamed, raceNamed, timeNamed } from './question.ts'
import { secondsOver } from './ability.ts'
import { paceText, shortNumber, tableOf } from './words.ts'

/** The next race: what it is, what the runner wants of it, and what the best run of late says. */

export const nextRace = once((glance) => {
  const { raceGoals } = profileOf(glance.world, glance.userId)
  const goal = raceGoalsFromProfile(raceGoals, glance.today).find(
    (one) => raceGoalStatusGroup(one, glance.today) === 0,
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
    forecast: secondsOver(glance, km) ?? 0,
  }
})

/** 这场 10 公里 for one without a name */
function nameOf({ targetRaceName, raceType }: RaceGoalForm): string {
  const distance = localizeUnits(raceType)
  return targetRaceName || `这场${/^\d/.test(distance) ? ' ' : ''}${distance}`
}

type Race = NonNullable<ReturnType<typeof nextRace>>

const MARATHON = 42.195
/** Seconds a kilometre: nobody hopes for less. */
const WALKING = 480

/** A time that the question hopes for, and what the best run of late says to it; by default over the next race */
export const hoped = once((glance) => {
  const wanted = timeNamed(glance.question)
  if (!wanted) return null
  // Three hours are a marathon's, also before a half.
  const km =
    raceNamed(glance.question) ?? [nextRace(glance)?.km, MARATHON].find((km) => km && wanted / km < WALKING)
  const forecast = km && secondsOver(glance, km)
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

/** Where the first and the last part of a race end and begin */
function partsOf(km: number): [number, number] {
  if (km > 30) return [10, 30]
  if (km > 15) return [5, 15]
  return km > 7 ? [3, 8] : [1, 3]
}
const SLOWER_AT_FIRST = 5

function splits({ km, forecast }: Race): string {
  const even = forecast / km
  const [early, late] = partsOf(km)
  const atEarly = early * (even + SLOWER_AT_FIRST)
  const atLate = atEarly + (late - early) * even
  const row = (name: string, pace: number, at: number) => [name, paceText(pace), formatClockDuration(at)]
  return tableOf(
    ['路段', '配速', '到这里'],
    [
      row(`0–${early} 公里`, even + SLOWER_AT_FIRST, atEarly),
      row(`${early}–${late} 公里`, even, atLate),
      row(`${late} 公里以后`, (forecast - atLate) / (km - late), forecast),
    ],
  )
}

export function raceFigures(glance: Glance) {
  const race = nextRace(glance)
  if (!race) return {}
  const { name, days, km, wanted, forecast } = race
  return {
    name,
    days,
    weeks: Math.floor(days / 7),
    ...(wanted && km && { goal: formatClockDuration(wanted), goalPace: paceText(wanted / km) }),
    ...(forecast && {
      forecast: formatClockDuration(forecast),
      forecastPace: paceText(forecast / km),
      tiers: tiers(race),
      splits: splits(race),
    }),
  }
}

export function hopedFigures(glance: Glance) {
  const found = hoped(glance)
  if (!found) return {}
  const { wanted, forecast, pace } = found
  return {
    time: formatClockDuration(wanted),
    forecast: formatClockDuration(forecast),
    pace: paceText(pace),
  }
}

const DISTANCES = new Map([
  [MARATHON, '全马'],
  [21.0975, '半马'],
])

/** What a pace comes to that the question names */
export function sumFigures({ question }: Glance) {
  const pace = paceNamed(question)
  if (!pace) return {}
  const km = raceNamed(question)
  const seconds = timeNamed(question.replace(/配速\s*\d[:：]\d\d|\d[:：]\d\d\s*的?配速/, ''))
  return {
    pace: paceText(pace),
    ...(km && { race: DISTANCES.get(km) ?? `${km} 公里`, time: formatClockDuration(pace * km) }),
    ...(seconds && { minutes: Math.round(seconds / 60), km: shortNumber(seconds / pace) }),
  }
}

// ---- Situations ----

/** So many days before a race nobody gets fitter any more. */
const lastDays = (km: number) => (km > 30 ? 14 : km > 15 ? 10 : 7)
const CLEARLY_FASTER = 0.98

const ofRace = (test: (race: Race, glance: Glance) => boolean) => (glance: Glance) => {
  const race = nextRace(glance)
  return race !== null && test(race, glance)
}

export const raceSituations = {
  hopesFar(glance: Glance) {
    const { wanted = 0, forecast = 0 } = hoped(glance) ?? {}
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
