import { isDone, type CalendarSession } from '@/training/days/sessions'

/** How many of them were begun by now: what is still to come stands after the clock. */
export const doneBefore = (sessions: readonly CalendarSession[], minute: number): number =>
  sessions.filter((session) => isDone(session) && (session.startMinute ?? Infinity) <= minute).length
