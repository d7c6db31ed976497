import { isDone, type CalendarSession } from '@/training/days/sessions'

/** How many of the completed sessions had begun by this minute */
export const countDoneBefore = (sessions: readonly CalendarSession[], minute: number): number =>
  sessions.filter((session) => isDone(session) && (session.startMinute ?? Infinity) <= minute).length
