import { withClock } from '@/lib/account/clock'
import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import { DEFAULT_TIME_ZONE } from '@/lib/time'
import { isHeldBy, leaveOf, leavesRuns } from '../body/injury'
import { sessionTimeAndPlace } from '../workout/time-place'
import type { CalendarDay } from './day-book'
import { mainSession, plannedKmText } from './day-text'
import { inOrder, isOver, isTeams } from './order'
import {
  isDone,
  isPlanned,
  isStillOpen,
  openKm,
  openPlans,
  type DoneSession,
  type PlannedSession,
} from './sessions'

/** What leads the runner's day, and what is said beside it. Of several sessions it is the first of `openPlans`. */

export interface Lead {
  /** What keeps the runner from running at all: the session is held back, and nothing is asked. */
  stopped: OpenInjury | null
  session: PlannedSession | null
  /** It hurts too much for the session that leads. */
  isHeld: boolean
  /** What was done, where nothing is left to do */
  done: DoneSession | null
  /** What is said before the session: it hurts. */
  caution: OpenInjury | null
  /** 今日已练 1 次, 还剩 5 公里, 另有 2 节 */
  beside: string[]
}

/** 另有 2 节 · 跑团 19:30 镜湖码头 */
function othersText(others: readonly PlannedSession[], minute: number): string {
  const teams = others.find((session) => isTeams(session) && !isOver(session, minute))
  const { time, location } = sessionTimeAndPlace(teams?.entry.details)
  const meeting = [withClock(time ?? '', DEFAULT_TIME_ZONE), location].filter(Boolean).join(' ')
  return `另有 ${others.length} 节${meeting && ` · 跑团 ${meeting}`}`
}

/** `body` is undefined as long as nobody knows, also where it couldn't be read: then the session stands as planned. */
export function leadOf(
  { sessions }: Pick<CalendarDay, 'sessions'>,
  body: MemberStatus | undefined,
  minute: number,
): Lead {
  const { left, injury } = leaveOf(body?.injuries ?? [])
  const stopped = left === 'nothing' ? injury : null
  const done = mainSession(sessions)
  const count = sessions.filter(isDone).length
  const held = sessions
    .filter(isPlanned)
    .filter(({ outcome }) => isStillOpen(outcome) || outcome === 'rested')
  const open = stopped ? [] : openPlans(sessions, minute)
  const [session = null, ...more] = leavesRuns(left) || done ? open : inOrder(held, minute)
  const others = more.filter(({ outcome }) => isStillOpen(outcome))
  const isHeld = session !== null && isHeldBy(left, session.entry.details)
  const isBegun = session && !isHeld && openKm(session) < session.km
  return {
    stopped,
    session,
    isHeld,
    done: session ? null : done,
    caution: !stopped && session ? injury : null,
    beside: [
      ...(count > (session ? 0 : 1) ? [`今日已练 ${count} 次`] : []),
      ...(isBegun ? [`还剩 ${plannedKmText(openKm(session))} 公里`] : []),
      ...(!stopped && others.length ? [othersText(others, minute)] : []),
    ],
  }
}
