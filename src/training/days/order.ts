import type { PlannedSession } from './sessions'

/** So long after its hour a team's session can still be joined. */
const LATE_MINUTES = 60
const [NOON, MIDNIGHT] = [12 * 60, 24 * 60]

export const isTeams = ({ entry }: PlannedSession): boolean => entry.source === 'team'
const hourOf = ({ startMinute, half }: PlannedSession) => startMinute ?? (half === 'AM' ? NOON : MIDNIGHT)
export const isOver = (session: PlannedSession, minute: number): boolean =>
  hourOf(session) + LATE_MINUTES < minute

/** A race, one's own, the team's, what has begun without the runner, and what still waits for a yes */
function rankOf(session: PlannedSession, minute: number): number {
  if (session.proposal) return 4
  if (session.isRace) return 0
  if (!isTeams(session)) return 1
  return isOver(session, minute) ? 3 : 2
}

/** First what leads its day, at that minute of the runner's clock */
export const byPriority = (sessions: readonly PlannedSession[], minute = 0): PlannedSession[] =>
  [...sessions].sort(
    (a, b) => rankOf(a, minute) - rankOf(b, minute) || (isTeams(a) && isTeams(b) ? hourOf(a) - hourOf(b) : 0),
  )
