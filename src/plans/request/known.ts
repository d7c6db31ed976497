import { computed, type Ref } from 'vue'
import type { AthleteProfile } from '@/lib/api/profile'
import type { TrainResultItem } from '@/lib/api/records'
import { mondayOf, shiftDateKey, WEEK_LENGTH, weekdayIndex, type DateKey } from '@/lib/time'
import { parseClockTime, PB_PACE_FACTORS } from '@/training/ability/estimate'
import { secondsToTimeParts, timePartsText } from '@/training/inputs/time-parts'
import { personalBestFieldOf, profileFormOf } from '@/profile/form'
import { raceCategoryOf, raceGoalsFromProfile } from '@/training/races/race-goals'
import { useTraining } from '@/training/reading'
import { normalizeSportType } from '@/training/workout/sport'
import { PLAN_RACES } from '@/training/plan/goals'
import { isForDistance, targetSecondsFor } from '../race/race-aim'
import type { PlanCriteria } from './criteria'
import { WEEKDAYS } from './day-matrix'

/** What the runner needn't be asked: their next race, their best times, and the days on which they usually run */

const WEEKS = 4

export interface KnownRace {
  /** The race's name, or else its distance */
  name: string
  raceProject: string
  raceDate: DateKey
  /** Empty without a target */
  goalTime: string
}

/**
 * The coming races in the runner's profile, the next one first, except trail races and distances for which no plans are
 * made
 */
export const comingRacesOf = (
  { raceGoals }: Pick<AthleteProfile, 'raceGoals'>,
  today: DateKey,
): KnownRace[] =>
  raceGoalsFromProfile(raceGoals, today).flatMap((goal) => {
    const { targetRaceDate: raceDate, targetRaceName } = goal
    const race = PLAN_RACES.find(({ km }) => isForDistance(goal, km))
    if (!race || raceDate <= today || raceCategoryOf(goal) === 'TRAIL') return []
    const goalTime = timePartsText(secondsToTimeParts(targetSecondsFor(goal, race.km)), 'duration')
    return [{ name: targetRaceName || race.project, raceProject: race.project, raceDate, goalTime }]
  })

/** The runner's best times, the shortest distance first */
export function bestTimesOf(profile: AthleteProfile, today: DateKey) {
  const form = profileFormOf(profile, today)
  return [...PB_PACE_FACTORS]
    .sort((one, other) => one.km - other.km)
    .flatMap(({ key, km }) => {
      const seconds = parseClockTime(form[key])
      return seconds ? { km, seconds, label: personalBestFieldOf(key)!.label, time: form[key] } : []
    })
}

/**
 * How many days a week the runner runs and, if these hardly change, which ones. Weeks without a run don't count, and one
 * week is no habit yet.
 */
export function usualDayChoices(runDays: readonly DateKey[]): Partial<PlanCriteria> {
  const days = [...new Set(runDays)]
  const weeks = new Set(days.map(mondayOf)).size
  if (weeks < 2) return {}
  const weeklyDays = Math.round(days.length / weeks)
  const times = WEEKDAYS.map((weekday) => ({
    weekday,
    count: days.filter((day) => weekdayIndex(day) + 1 === weekday).length,
  })).sort((one, other) => other.count - one.count)
  const last = times[weeklyDays - 1]!.count
  const isHabit = last * 2 > weeks && last > (times[weeklyDays]?.count ?? 0)
  const weekdays = isHabit ? times.slice(0, weeklyDays).map(({ weekday }) => weekday) : []
  return { weeklyDays, weekdays: weekdays.sort() }
}

const isRun = ({ trainResult }: TrainResultItem) => normalizeSportType(trainResult.activityType) === 'RUN'

export function useKnownCriteria(
  profile: Readonly<Ref<AthleteProfile | null | undefined>>,
  today: Readonly<Ref<DateKey>>,
) {
  const { training } = useTraining(() => {
    const monday = mondayOf(today.value)
    return { dateFrom: shiftDateKey(monday, -WEEKS * WEEK_LENGTH), dateTo: shiftDateKey(monday, -1) }
  })
  return computed<Partial<PlanCriteria>>(() => {
    const { name: _, ...race } = (profile.value && comingRacesOf(profile.value, today.value)[0]) ?? {}
    const runDays = (training.value?.trainResults ?? [])
      .filter(isRun)
      .map(({ trainResult }) => trainResult.date.slice(0, 10))
    return { ...race, ...usualDayChoices(runDays) }
  })
}
