import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import { momentMillis } from '@/lib/time'
import { stoppingInjury, worstInjury } from '../body/injury'
import { sessionTimeAndPlace } from '../workout/time-place'
import type { CalendarDay } from './day-book'
import { mainSession } from './day-text'
import { inOrder, isOver, isTeams } from './order'
import { isDone, isPlanned, isStillOpen, openPlans, type DoneSession, type PlannedSession } from './sessions'

/** What leads the runner's day, and what is said beside it. Of several sessions it is the first of `openPlans`. */

export interface Lead {
  /** What keeps the runner from running at all: the session is held back, and nothing is asked. */
  stopped: OpenInjury | null
  session: PlannedSession | null
  /** What was done, where nothing is left to do */
  done: DoneSession | null
  /** What is said before the session: it hurts, and the plan may not know. */
  caution: OpenInjury | null
  /** 今日已练 1 次, 另有 2 节 */
  beside: string[]
}

/** Told before a session was made, a pain is known to it. */
const isNews = ({ checkin }: MemberStatus, { plan }: PlannedSession) =>
  !(momentMillis(checkin?.at) < momentMillis(plan.createdAt))

function cautionOf(body: MemberStatus, session: PlannedSession): OpenInjury | null {
  const telling = body.injuries.filter(
    ({ status, trend }) => status === 'REDUCED' || (trend === 'WORSE' && isNews(body, session)),
  )
  return worstInjury(telling) ?? null
}

/** 另有 2 节 · 跑团 19:30 镜湖码头 */
function othersText(others: readonly PlannedSession[], minute: number): string {
  const teams = others.find((session) => isTeams(session) && !isOver(session, minute))
  const { time, location } = sessionTimeAndPlace(teams?.entry.details)
  const meeting = [time, location].filter(Boolean).join(' ')
  return `另有 ${others.length} 节${meeting && ` · 跑团 ${meeting}`}`
}

/** `body` is undefined as long as nobody knows, also where it couldn't be read: then the session stands as planned. */
export function leadOf(
  { sessions }: Pick<CalendarDay, 'sessions'>,
  body: MemberStatus | undefined,
  minute: number,
): Lead {
  const stopped = stoppingInjury(body?.injuries ?? [])
  const done = mainSession(sessions)
  const count = sessions.filter(isDone).length
  const held = sessions
    .filter(isPlanned)
    .filter(({ outcome }) => isStillOpen(outcome) || outcome === 'rested')
  const [session = null, ...others] = stopped ? inOrder(done ? [] : held) : openPlans(sessions, minute)
  return {
    stopped,
    session,
    done: session ? null : done,
    caution: !stopped && body && session ? cautionOf(body, session) : null,
    beside: [
      ...(count > (session ? 0 : 1) ? [`今日已练 ${count} 次`] : []),
      ...(!stopped && others.length ? [othersText(others, minute)] : []),
    ],
  }
}
