/*
 * Checks a plan request in two stages. The first returns an error code for values that are
 * malformed or out of range, and tests the number of training days before the lists that are
 * compared with it. The second takes a well-formed request and looks for wishes that exclude each
 * other: quality days in a row, or too little time for the long run of the race.
 */
import { daysBetween, isDateKey, type DateKey } from '../../src/lib/time.ts'
import { AIMS, GOAL_AIMS } from '../plan-maker/aims.ts'
import { trainingDaysOf } from '../plan-maker/days.ts'
import type { PlanRequest } from '../plan-maker/records.ts'

/** Why a plan can't be made: a fault in the request, or a conflict that is only reported while the plan is made */

const LONGEST_DAYS = 84
const LONGEST_GOAL_WEEKS = 12

const isWeekday = (day: unknown) => Number.isInteger(day) && Number(day) >= 1 && Number(day) <= 7

function weekdaysFault({ weeklyTrainableDays, availableWeekdays, qualityWeekdays }: PlanRequest) {
  const named = { available: availableWeekdays ?? [], quality: qualityWeekdays ?? [] }
  for (const [which, days] of Object.entries(named)) {
    if (!Array.isArray(days) || !days.every(isWeekday)) return `invalid-${which}-weekdays`
    if (new Set(days).size < days.length) return `duplicate-${which}-weekdays`
    // With 3 training days a week, a list of 4 weekdays is refused; a shorter list is fine.
    if (days.length > weeklyTrainableDays) return `${which}-weekdays-exceed-trainable-days`
  }
  const isOutside = named.quality.some((day) => !named.available.includes(day))
  // An empty list of available weekdays sets no limit, so any quality days pass.
  return named.available.length && isOutside ? 'quality-weekdays-outside-available' : null
}

function aimFault(request: PlanRequest, today: DateKey): string | null {
  const { startDate, raceDate, raceProject, goal, goalWeeks, arcDesign } = request
  // Today is allowed. A request with an arc design may start earlier.
  if (!isDateKey(startDate) || (startDate < today && !arcDesign)) return 'historical-date'
  // Without a race date the plan needs a goal and 1 to 12 whole weeks.
  if (raceDate === undefined) {
    if (!goal || !GOAL_AIMS[goal]) return 'race-project-required'
    const isFitting = Number.isInteger(goalWeeks) && goalWeeks! >= 1 && goalWeeks! <= LONGEST_GOAL_WEEKS
    return isFitting ? null : 'invalid-goal-weeks'
  }
  if (!isDateKey(raceDate) || raceDate <= startDate) return 'race-date-before-start-date'
  if (!raceProject || !AIMS[raceProject]?.km) return 'race-project-required'
  // A race 84 days after the start passes, one after 85 doesn't, unless there is an arc design.
  return !arcDesign && daysBetween(startDate, raceDate) > LONGEST_DAYS ? 'skeleton-span-too-long' : null
}

const PACES = { fastest: 120, slowest: 900 }

/** Returns an error code, or null if the request is valid. */
export function requestFault(request: PlanRequest, today: DateKey): string | null {
  const { weeklyTrainableDays, targetPaceSecPerKm: pace } = request
  if (!isWeekday(weeklyTrainableDays)) return 'invalid-weekly-trainable-days'
  // Written as a negated range so that NaN is refused, too; both limits are allowed.
  if (pace !== undefined && !(pace >= PACES.fastest && pace <= PACES.slowest)) return 'invalid-target-pace'
  return weekdaysFault(request) ?? aimFault(request, today)
}

/** If the race is longer than `km`, an easy long run needs at least `minutes`. */
const MIN_LONG_MINUTES: [km: number, minutes: number][] = [
  [42, 90],
  [21, 60],
]

interface Conflict {
  code: string
  message?: string
  suggestions?: string[]
}

/** Wishes that no week can fulfil together */
export function conflictIn(request: PlanRequest): Conflict | null {
  const { raceProject, qualityWeekdays = [] } = request
  // Sunday (7) and Monday (1) differ by 6 and are neighbours as well. A day isn't next to itself.
  const isNext = (one: number, other: number) => [1, 6].includes(Math.abs(one - other))
  if (qualityWeekdays.some((one) => qualityWeekdays.some((other) => isNext(one, other))))
    return { code: 'QUALITY_WEEKDAYS_VIOLATION' }

  const open = trainingDaysOf(request)
  // One day without a limit is enough for any long run.
  const most = Math.max(...[...open.values()].map(({ maxDurationMin = Infinity }) => maxDurationMin))
  const km = AIMS[raceProject ?? '']?.km ?? 0
  // The first match counts, so the longest race has to come first in the table. A race of 42.195
  // km needs 90 minutes, one of 21.0975 km needs 60, one of 10 km none.
  const least = MIN_LONG_MINUTES.find(([from]) => km > from)?.[1] ?? 0
  if (most >= least) return null
  return {
    code: 'CONSTRAINT_CONFLICT',
    message: `每天最多练 ${most} 分钟，排不下${raceProject}要的长距离。`,
    suggestions: ['把一天改成不限时，周末最好。'],
  }
}
