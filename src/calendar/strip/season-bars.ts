import { isDone, remainingKm, wasBegun, type CalendarSession } from '@/training/days/sessions'

/** Many runs are a little shorter than planned. If less than this is left, it isn't drawn. */
const LEAST_LEFT_KM = 1

/** How long a session's bar is in the season. Above a run, only what is left of its session is drawn. */
export function barKm(session: CalendarSession): number {
  if (isDone(session)) return session.km
  const left = session.outcome === 'likely' ? 0 : remainingKm(session)
  return wasBegun(session) && left < LEAST_LEFT_KM ? 0 : left
}
