import { computed, type ComputedRef } from 'vue'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { sumOf } from '@/lib/checks'
import type { DateKey, WeekRange } from '@/lib/time'
import { unknownDay, withOutcomesOn, type CalendarDay } from '@/training/days/runner-calendar'
import { useAdjustedDays } from '@/training/days/own-days'
import { isDone, plannedSession, type PlannedSession } from '@/training/days/sessions'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import type { ActivityEntry } from '@/training/entries/entries'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { useTraining } from '@/training/reading'
import { normalizeSportType } from '@/training/workout/sport'
import { workoutOf } from '@/training/plan/workout'

/**
 * The calendar days by date; unknown until the training has been read. Today, the outcome `rested` marks what injuries
 * rule out.
 */
export function useCalendarDays(range: () => WeekRange | null): ComputedRef<(date: DateKey) => CalendarDay> {
  const { today, calendarOf, adjusted } = useAdjustedDays()
  const { training } = useTraining(range)
  return computed(() => {
    const book = training.value && calendarOf(training.value)
    return (date) => adjusted(book?.day(date) ?? unknownDay(date, today.value))
  })
}

/**
 * Only the runs in the range. `useCalendarDays` would also describe all planned sessions in words, which is slow for a
 * plan of a hundred days.
 */
export function useRuns(range: () => WeekRange | null): ComputedRef<readonly ActivityEntry[]> {
  const { training } = useTraining(range)
  return computed(() =>
    (training.value?.trainResults ?? [])
      .map((item) => activityEntryFromRecord(item))
      .filter(({ isRun }) => isRun),
  )
}

/** The distance of the same session may differ by this share between plan and calendar. */
const MAX_DEVIATION = 0.15

function isSame(one: PlannedSession, other: PlannedSession): boolean {
  const [sport, others] = [one, other].map(({ entry }) => normalizeSportType(entry.details.activityType))
  return sport === others && Math.abs(one.km - other.km) <= MAX_DEVIATION * Math.max(one.km, other.km)
}

/**
 * The plan's sessions for a day, in their order, each as it is in the calendar. A session that the calendar lacks gets
 * the outcome that it would have there. Races in the calendar are ignored, except the one that the plan leads to.
 */
export function withOutcomes(
  sessions: readonly AiPlanSession[],
  calendarDay: CalendarDay,
  raceDate: string | null | undefined,
): PlannedSession[] {
  const { date, isToday, isFuture, plans } = calendarDay
  const candidates = plans.filter(({ isRace }) => !isRace || date === raceDate?.slice(0, 10))
  const records = sessions.map((session): PlannedSession => {
    const details = workoutOf(session)
    const own = plannedSession(planEntryFromSchedule({ id: 0, date, details }, date))
    const index = candidates.findIndex((plan) => isSame(plan, own))
    const isPast = calendarDay.isKnown && !isToday && !isFuture
    return index < 0 ? { ...own, outcome: isPast ? 'missed' : 'ahead' } : candidates.splice(index, 1)[0]!
  })
  const unmatched = records.filter((record) => !plans.includes(record))
  const settled = withOutcomesOn(calendarDay, unmatched)
  return records.map((record) => settled[unmatched.indexOf(record)] ?? record)
}

/** Kilometres run that day. Rides don't count towards a plan's kilometres. */
export const runKmOf = ({ sessions }: CalendarDay): number =>
  sumOf(
    sessions
      .filter(isDone)
      .filter(({ isRun }) => isRun)
      .map(({ km }) => km),
  )
