import { computed, type ComputedRef } from 'vue'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { sumOf } from '@/lib/checks'
import type { DateKey, WeekRange } from '@/lib/time'
import { settledBy, unknownDay, type CalendarDay } from '@/training/days/runner-calendar'
import { useAdjustedDays } from '@/training/days/own-days'
import { isDone, plannedSession, type PlannedSession } from '@/training/days/sessions'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import type { ActivityEntry } from '@/training/entries/entries'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { useTraining } from '@/training/reading'
import { normalizeSportType } from '@/training/workout/sport'
import { workoutOf } from '@/training/plan/workout'

/** What the journal holds of each day of a plan */
export function useJournal(range: () => WeekRange | null): ComputedRef<(date: DateKey) => CalendarDay> {
  const { today, calendarOf, adjusted } = useAdjustedDays()
  const { training } = useTraining(range)
  return computed(() => {
    const book = training.value && calendarOf(training.value)
    return (date) => adjusted(book?.day(date) ?? unknownDay(date, today.value))
  })
}

/**
 * What was run on some days. Nothing is asked of what was planned: to put that into words is most of the work of a
 * journal, and a plan has a hundred days.
 */
export function useRuns(range: () => WeekRange | null): ComputedRef<readonly ActivityEntry[]> {
  const { training } = useTraining(range)
  return computed(() =>
    (training.value?.trainResults ?? [])
      .map((item) => activityEntryFromRecord(item))
      .filter(({ isRun }) => isRun),
  )
}

/** The calendar adds up repeats and their rests a little differently. */
const MOST_APART = 0.15

function isSame(one: PlannedSession, other: PlannedSession): boolean {
  const [sport, others] = [one, other].map(({ entry }) => normalizeSportType(entry.details.activityType))
  return sport === others && Math.abs(one.km - other.km) <= MOST_APART * Math.max(one.km, other.km)
}

/**
 * What became of a day's sessions, in their order: as the calendar has them, else as they would stand there. A race is
 * none of them, unless it is the one that the plan leads to.
 */
export function recordsOf(
  sessions: readonly AiPlanSession[],
  journal: CalendarDay,
  raceDate: string | null | undefined,
): PlannedSession[] {
  const { date, isToday, isFuture, plans } = journal
  const open = plans.filter(({ isRace }) => !isRace || date === raceDate?.slice(0, 10))
  const records = sessions.map((session): PlannedSession => {
    const details = workoutOf(session)
    const own = plannedSession(planEntryFromSchedule({ id: 0, date, details }, date))
    const place = open.findIndex((plan) => isSame(plan, own))
    const isPast = journal.isKnown && !isToday && !isFuture
    return place < 0 ? { ...own, outcome: isPast ? 'missed' : 'ahead' } : open.splice(place, 1)[0]!
  })
  const beside = records.filter((record) => !plans.includes(record))
  const settled = settledBy(journal, beside)
  return records.map((record) => settled[beside.indexOf(record)] ?? record)
}

/** What was run that day; a ride is no part of a plan's kilometres. */
export const runKmOf = ({ sessions }: CalendarDay): number =>
  sumOf(
    sessions
      .filter(isDone)
      .filter(({ isRun }) => isRun)
      .map(({ km }) => km),
  )
