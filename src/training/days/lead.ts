import { withTimeZone } from '@/lib/account/clock'
import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import { DEFAULT_TIME_ZONE } from '@/lib/time'
import { allowanceOf, allowsRuns, isRuledOutBy, leastAllowed, type AllowedTraining } from '../body/injury'
import { sessionTimeAndPlace } from '../workout/time-place'
import type { CalendarDay } from './runner-calendar'
import { longestActivity, plannedKmText } from './day-text'
import { isTeamSession, isTooLateToJoin, sortByPriority } from './order'
import {
  isDone,
  isPlanned,
  isUnfinished,
  remainingKm,
  unfinishedSessions,
  type DoneSession,
  type PlannedSession,
} from './sessions'

/**
 * The session that comes first on the runner's day, and the notes beside it. Several sessions are ordered by
 * `sortByPriority`.
 */

export interface DayLead {
  /** The injury that stops all training; `session` is then the one that it rules out, unless something was done. */
  stopped: OpenInjury | null
  session: PlannedSession | null
  /** Whether the coach or an injury rules out `session`; if both do, `coach`. */
  ruledOutBy: 'coach' | 'injury' | null
  /** The day's main activity, once nothing is left to do */
  done: DoneSession | null
  /** The injury that the runner is reminded of before the session */
  caution: OpenInjury | null
  /** 今日已练 1 次, 还剩 5 公里, 另有 2 节 */
  beside: string[]
}

/** 另有 2 节 · 跑团 19:30 镜湖码头; the session's name if neither time nor place is known: 跑团 5 × 1000 米 */
function othersText(others: readonly PlannedSession[], minute: number): string {
  const teams = others.find((session) => isTeamSession(session) && !isTooLateToJoin(session, minute))
  const { time, location } = sessionTimeAndPlace(teams?.entry.details)
  const meeting = [withTimeZone(time ?? '', DEFAULT_TIME_ZONE), location].filter(Boolean).join(' ')
  return `另有 ${others.length} 节${teams ? ` · 跑团 ${meeting || teams.entry.name}` : ''}`
}

/**
 * `body` is undefined while it is loading or if it couldn't be read; the session then stays as planned.
 * `byCoach` is what the coach allows after what the runner told him.
 */
export function dayLeadOf(
  { sessions }: Pick<CalendarDay, 'sessions'>,
  body: MemberStatus | undefined,
  minute: number,
  byCoach: AllowedTraining = 'all',
): DayLead {
  const { allowed: byInjuries, injury } = allowanceOf(body?.injuries ?? [])
  const allowed = leastAllowed([byInjuries, byCoach])
  const stopped = byInjuries === 'nothing' ? injury : null
  const done = longestActivity(sessions)
  const count = sessions.filter(isDone).length
  const planned = sessions
    .filter(isPlanned)
    .filter(({ outcome }) => isUnfinished(outcome) || outcome === 'rested')
  const unfinished = allowed === 'nothing' ? [] : unfinishedSessions(sessions, minute)
  const [session = null, ...more] = allowsRuns(allowed) || done ? unfinished : sortByPriority(planned, minute)
  const others = more.filter(({ outcome }) => isUnfinished(outcome))
  const isRuledOut = (limit: AllowedTraining) =>
    session !== null && isRuledOutBy(limit, session.entry.details)
  const ruledOutBy = isRuledOut(byCoach) ? 'coach' : isRuledOut(byInjuries) ? 'injury' : null
  const isBegun = session && !ruledOutBy && remainingKm(session) < session.km
  return {
    stopped,
    session,
    ruledOutBy,
    done: session ? null : done,
    caution: !stopped && session ? injury : null,
    beside: [
      ...(count > (session ? 0 : 1) ? [`今日已练 ${count} 次`] : []),
      ...(isBegun ? [`还剩 ${plannedKmText(remainingKm(session))} 公里`] : []),
      ...(allowed !== 'nothing' && others.length ? [othersText(others, minute)] : []),
    ],
  }
}
