import type { PlannedSession } from './sessions'

/** How long after its start a team's session can still be joined */
const LATE_MINUTES = 60
const [NOON, MIDNIGHT] = [12 * 60, 24 * 60]

export const isTeamSession = ({ entry }: PlannedSession): boolean => entry.source === 'team'
const hourOf = ({ startMinute, half }: PlannedSession) => startMinute ?? (half === 'AM' ? NOON : MIDNIGHT)
export const isTooLateToJoin = (session: PlannedSession, minute: number): boolean =>
  hourOf(session) + LATE_MINUTES < minute

/**
 * Races come first, then the runner's own sessions, then a team's. Last are team sessions that it is too late to join,
 * and proposals.
 */
function rankOf(session: PlannedSession, minute: number): number {
  if (session.proposal) return 4
  if (session.isRace) return 0
  if (!isTeamSession(session)) return 1
  return isTooLateToJoin(session, minute) ? 3 : 2
}

/** The session that the runner should do first comes first. `minute` counts from midnight. */
export const sortByPriority = (sessions: readonly PlannedSession[], minute = 0): PlannedSession[] =>
  [...sessions].sort(
    (a, b) =>
      rankOf(a, minute) - rankOf(b, minute) ||
      (isTeamSession(a) && isTeamSession(b) ? hourOf(a) - hourOf(b) : 0),
  )
