/*
 * Makes the plans that a sample runner asked for, and reads a day's sessions from a plan.
 * `askedBy` builds them by counting weeks from a given Monday, `earlierPlans` caches them, and
 * `currentSamplePlan` takes the last, whose sessions `sessionsOn` then looks up by date.
 */
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { Session } from './sessions.ts'
import type { SampleRunner } from './runners.ts'
import { makePlan, type MadePlan } from '../plan-maker/plan.ts'
import type { PlanRequest } from '../plan-maker/records.ts'
import { calendarNotes, toSession } from './plan-sessions.ts'

/** Plans that a sample runner requested before the sample world began */

interface EarlierPlan {
  request: PlanRequest
  made: MadePlan
  createdOn: DateKey
  wasApplied: boolean
}

/**
 * The dates are left out because `asked` derives them from the race week.
 */
type Wishes = Pick<
  PlanRequest,
  'weeklyTrainableDays' | 'raceProject' | 'availableWeekdays' | 'qualityWeekdays' | 'wantsEliteCasebook'
>

const [WEDNESDAY, FRIDAY] = [3, 5]
/** Saturday is free, so that she rests before the long run. */
const HER_DAYS = [1, 2, 3, 4, 5, 7]
const LAST_YEAR = { race: -58, weeks: 12, usualKm: 48, longestKm: 18 }

function askedBy({ plan, races, threshold }: SampleRunner, monday: DateKey): EarlierPlan[] {
  if (!plan) return []
  const mondayOf = (week: number) => shiftDateKey(monday, 7 * week)
  // `race` is the race's week relative to `monday`, and counts as the last of the plan's `weeks`.
  // For `LAST_YEAR`, -58 + 1 - 12 puts the start at week -69, and the race falls on the seventh
  // day of week -58.
  const asked = (
    { weeks, race, usualKm: weekKm, longestKm }: typeof LAST_YEAR,
    wishes: Wishes,
    wasApplied: boolean,
    daysBefore = 1,
  ) => {
    const startDate = mondayOf(race + 1 - weeks)
    const request = { startDate, raceDate: shiftDateKey(mondayOf(race), 6), ...wishes }
    const life = race < 0 ? 0.6 : 1
    const made = makePlan(request, { weekKm, longestKm, thresholdPace: threshold(life) })
    return { request, made, createdOn: shiftDateKey(startDate, -daysBefore), wasApplied }
  }
  const marathon = {
    raceProject: '全程马拉松',
    weeklyTrainableDays: HER_DAYS.length,
    availableWeekdays: HER_DAYS,
    wantsEliteCasebook: true,
  }
  const now = { ...plan, race: races.next }
  // The order matters: `currentSamplePlan` takes the last entry, so the applied plan must stay
  // there. The two plans for the next race start on the same day, but the unapplied one was
  // created a day earlier.
  return [
    asked(LAST_YEAR, { weeklyTrainableDays: 5, raceProject: '半程马拉松' }, true),
    asked(now, { ...marathon, qualityWeekdays: [WEDNESDAY] }, false, 2),
    asked(now, { ...marathon, qualityWeekdays: [WEDNESDAY, FRIDAY] }, true),
  ]
}

/**
 * Keyed by the runner object itself, then by Monday. Callers get the cached array, so they mustn't
 * change it.
 */
const known = new WeakMap<SampleRunner, Map<DateKey, EarlierPlan[]>>()

/** Oldest first. Cached, because they are the same in every world. */
export function earlierPlans(runner: SampleRunner, monday: DateKey): EarlierPlan[] {
  const own = known.get(runner) ?? new Map<DateKey, EarlierPlan[]>()
  known.set(runner, own)
  if (!own.has(monday)) own.set(monday, askedBy(runner, monday))
  return own.get(monday)!
}

export const currentSamplePlan = (runner: SampleRunner, monday: DateKey): MadePlan | undefined =>
  earlierPlans(runner, monday).at(-1)?.made

/** The plan's sessions on a day: empty after the plan's end, undefined before its start or without a plan */
export function sessionsOn(made: MadePlan | undefined, date: DateKey): Session[] | undefined {
  // Date keys compare as text in calendar order.
  if (!made || date < made.arc.startDate) return undefined
  const week = made.plan.weeks.find(({ days }) => days.some((day) => day.date === date))
  // A date in none of the weeks gives an empty list, so the mapping below never runs without a
  // `week`.
  const planned = week?.days.find((day) => day.date === date)?.sessions ?? []
  return planned.map((session) => ({
    ...toSession(session, made.threshold),
    planned: calendarNotes(made, week!, session),
  }))
}
