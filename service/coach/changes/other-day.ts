import { daysBetween, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { isLong } from '../../figures/adjusting.ts'
import { isHard, unfinishedOn, type DatedSession } from '../../figures/plan.ts'
import { requestedSessions } from './which-sessions.ts'

/** Finds the days to which planned sessions move. */

const REACH = [1, -1, 2, -2, 3, -3]

/**
 * A day after today, at most three days from the old one. A hard session needs easy days around it, any other one a day
 * without a run, and neither goes to the eve of a long run. If there is no such day, the session goes to the nearest
 * one without a race, a hard or a long session.
 */
function newDayFor(glance: Glance, { day, session }: DatedSession): DateKey | undefined {
  const on = (date: DateKey) => unfinishedOn(glance, date).filter((plan) => plan !== session)
  const beside = (date: DateKey) => [-1, 1].flatMap((distance) => on(shiftDateKey(date, distance)))
  const matters = (plan: PlannedSession) => isHard(plan) || isLong(plan) || plan.isRace
  const possible = REACH.map((days) => shiftDateKey(day, days)).filter(
    (date) => date > glance.today && !on(date).some(matters),
  )
  const isFree = (date: DateKey) =>
    !(isHard(session) ? beside(date).some(isHard) : on(date).some(({ isRun }) => isRun)) &&
    !on(shiftDateKey(date, 1)).some(isLong)
  return possible.find(isFree) ?? possible[0]
}

/**
 * 周五 means the next Friday. If the session is more than three days after that, or if every week is to change, it means
 * the Friday of the session's week. 下周 means the same weekday of next week.
 */
export function requestedDayFor({ parsed, today }: Glance, from: DateKey): DateKey | undefined {
  const { to, byDays, isWeekly } = parsed.wish ?? {}
  if (byDays) return shiftDateKey(from, byDays)
  if (!to) return undefined
  if (to.of === 'week') return shiftDateKey(to.from, weekdayIndex(from))
  const ofWeek = shiftDateKey(mondayOf(from), weekdayIndex(to.from))
  const isFarther = to.isAnyWeek && daysBetween(to.from, from) > 3 && ofWeek > today
  return isWeekly || isFarther ? ofWeek : to.from
}

/** Whether another run would come in exchange, to today or to a day on which the runner is busy */
const fillsBusyDay = (glance: Glance, { day, session }: DatedSession, to: DateKey) =>
  (day === glance.today || glance.parsed.wish?.isBusy) &&
  session.isRun &&
  unfinishedOn(glance, to).some(({ isRun, isRace }) => isRun && !isRace)

export interface Move extends DatedSession {
  to: DateKey
}

/** Only the sessions on the first of the days in question move, unless all are to move. */
export const plannedMoves = memoize((glance): Move[] => {
  const { parsed, today } = glance
  const all = requestedSessions(glance)
  const isOfAll = parsed.isAll === true || parsed.wish?.isWeekly === true
  const dues = all.filter(({ day }) => isOfAll || day === all[0]!.day)
  const lead = dues.find(({ session }) => session.isRun) ?? dues[0]
  const free = lead && newDayFor(glance, lead)
  const moves = dues.flatMap((due): Move[] => {
    const wanted = requestedDayFor(glance, due.day)
    const to = wanted && !fillsBusyDay(glance, due, wanted) ? wanted : free
    const isPossible =
      to && to >= today && to !== due.day && !unfinishedOn(glance, to).some(({ isRace }) => isRace)
    return isPossible ? [{ ...due, to }] : []
  })
  // The last one moves first, so that each finds its new day empty.
  return (parsed.wish?.byDays ?? 0) > 0 ? moves.reverse() : moves
})

/** The two days that change places */
export const swappedDays = memoize(({ parsed, today }): [DateKey, DateKey] | null => {
  const { ahead, wish } = parsed
  if (wish?.does !== 'swap') return null
  const days = [...ahead, ...(wish.to ? [wish.to] : [])].filter(
    ({ of, from }) => of === 'day' && from >= today,
  )
  const [one, other] = [...new Set(days.map(({ from }) => from))]
  return one && other ? [one, other] : null
})
