import type { TrainSet } from '@/lib/api/records'
import { isDateKey, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { formatWeekdayShortDate } from '@/training/format'

/** The other days of the session's week, from today on, that have no session of the runner's own */
export function moveCandidateDates(
  date: DateKey,
  { plannedDates, today }: { plannedDates: readonly DateKey[]; today: DateKey },
): { date: DateKey; label: string }[] {
  if (!isDateKey(date)) return []
  return Array.from({ length: WEEK_LENGTH }, (_, weekday) => shiftDateKey(mondayOf(date), weekday))
    .filter((day) => day !== date && day >= today && !plannedDates.includes(day))
    .map((day) => ({ date: day, label: formatWeekdayShortDate(day) }))
}

export const withSkipped = (session: TrainSet, planSkipped: boolean): TrainSet => ({
  ...session,
  details: { ...session.details, planSkipped },
})

/** A session that the runner had skipped counts again on its new day. */
export const movedTo = (date: DateKey, session: TrainSet): TrainSet => ({
  ...(session.details?.planSkipped ? withSkipped(session, false) : session),
  date,
})
