import { isDone, type CalendarSession } from '@/training/days/sessions'

/** How many sessions were begun by now; those to come are listed below the current time. */
export const countDoneBefore = (sessions: readonly CalendarSession[], minute: number): number =>
  sessions.filter((session) => isDone(session) && (session.startMinute ?? Infinity) <= minute).length
