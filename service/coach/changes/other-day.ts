import { daysBetween, mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { isLong } from '../../figures/adjusting.ts'
import { isHard, unfinishedOn, type DatedSession } from '../../figures/plan.ts'
import { sessionsMeant } from './which-sessions.ts'

/** Where planned sessions go */

const REACH = [1, -1, 2, -2, 3, -3]

/**
 * A hard session wants easy days around it, any other one a day without a run, and neither the eve of a long run. Where
 * there is no such day, it goes to the nearest with an easy run.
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

/** 周五 is that of the session's own week, and 下周 the same day of that one. */
export function wantedDay({ parsed, today }: Glance, from: DateKey): DateKey | undefined {
  const { to, byDays, isWeekly } = parsed.wish ?? {}
  if (byDays) return shiftDateKey(from, byDays)
  if (!to) return undefined
  if (to.of === 'week') return shiftDateKey(to.from, weekdayIndex(from))
  const ofWeek = shiftDateKey(mondayOf(from), weekdayIndex(to.from))
  return isWeekly || (daysBetween(to.from, from) > 3 && ofWeek > today) ? ofWeek : to.from
}

/** Whoever has no time on a day, as today, doesn't want another run on it instead. */
const fillsBusyDay = (glance: Glance, { day, session }: DatedSession, to: DateKey) =>
  (day === glance.today || glance.parsed.wish?.isBusy) &&
  session.isRun &&
  unfinishedOn(glance, to).some(({ isRun, isRace }) => isRun && !isRace)

export interface Move extends DatedSession {
  to: DateKey
}

/** All that is meant of a day goes along; of sessions on several days only the first, unless all are to move. */
export const plannedMoves = memoize((glance): Move[] => {
  const { parsed, today } = glance
  const all = sessionsMeant(glance)
  const isOfAll = parsed.isAll === true || parsed.wish?.isWeekly === true
  const dues = all.filter(({ day }) => isOfAll || day === all[0]!.day)
  const lead = dues.find(({ session }) => session.isRun) ?? dues[0]
  const free = lead && newDayFor(glance, lead)
  const moves = dues.flatMap((due): Move[] => {
    const wanted = wantedDay(glance, due.day)
    const to = wanted && !fillsBusyDay(glance, due, wanted) ? wanted : free
    const isPossible =
      to && to >= today && to !== due.day && !unfinishedOn(glance, to).some(({ isRace }) => isRace)
    return isPossible ? [{ ...due, to }] : []
  })
  // Pushed on together, each finds its new day empty.
  return (parsed.wish?.byDays ?? 0) > 0 ? moves.reverse() : moves
})

/** Two days for one another */
export const swappedDays = memoize(({ parsed, today }): [DateKey, DateKey] | null => {
  const { ahead, wish } = parsed
  if (wish?.does !== 'swap') return null
  const days = [...ahead, ...(wish.to ? [wish.to] : [])].filter(
    ({ of, from }) => of === 'day' && from >= today,
  )
  const [one, other] = [...new Set(days.map(({ from }) => from))]
  return one && other ? [one, other] : null
})
