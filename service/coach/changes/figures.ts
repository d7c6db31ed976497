import type { TrainSetDetails } from '../../../src/lib/api/records.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { plannedSession, type PlannedSession } from '../../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../../src/training/entries/plan-entries.ts'
import { adjustedSession, isLong } from '../../figures/adjusting.ts'
import { bodySituations } from '../../figures/body.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { adjustedOn, isHard, isOfTeam, plannedAhead, sessionText, unfinishedOn } from '../../figures/plan.ts'
import { dayText, shortNumber } from '../../figures/words.ts'
import { plannedMoves, requestedDayFor, swappedDays } from './other-day.ts'
import { easesPlan, planChanges, sizeOf } from './plan-changes.ts'
import { kmOf, resizedSession } from './resized.ts'
import { asksGentle, wantsOtherSport } from './wanted-session.ts'
import { freeDayForSession, requestedDays, requestedSessions, sessionAskedAbout } from './which-sessions.ts'

/** Figures for what the coach says about the plan. Those about a draft come from the draft, so they fit its card. */

const sessionOf = (details: TrainSetDetails, { today }: Glance): PlannedSession =>
  plannedSession(planEntryFromSchedule({ id: 0, date: today, details }, today))

/** The first new session, such as 长距离 20 公里 */
const madeIn = memoize((glance): string | undefined => {
  const days = planChanges(glance) ?? []
  const before = days.flatMap((day) => day.before)
  const made = days.flatMap(({ after }) => after).find((details) => !before.includes(details))
  if (!made) return undefined
  const session = sessionOf(made, glance)
  const isSame = before.some(({ name }) => name === made.name) && /\d/.test(session.name)
  return isSame ? `${session.name}（共 ${session.target}）` : sessionText(session)
})

/** The run that changes places with the one that moves */
const takenBy = memoize((glance) => {
  const [move] = plannedMoves(glance)
  if (!move?.session.isRun) return undefined
  return plannedAhead(glance).find((due) => due.day === move.to && due.session.isRun && !isOfTeam(due))
    ?.session
})

export function moveFigures(glance: Glance) {
  const [due] = requestedSessions(glance)
  if (!due) return {}
  const [move] = plannedMoves(glance)
  const taken = takenBy(glance)
  return {
    session: sessionText(due.session),
    from: dayText(due.day, glance.today),
    to: move && dayText(move.to, glance.today),
    taken: taken && sessionText(taken),
    less: madeIn(glance),
  }
}

/** The changed days, the new session, and the kilometres of the sessions in question before and after */
export function changeFigures(glance: Glance) {
  const days = planChanges(glance)
  if (!days) return {}
  const kmIn = (side: 'before' | 'after') => sumOf(days.flatMap((day) => day[side]).map(kmOf))
  const meant = requestedSessions(glance).map(({ session }) => session.km)
  const before = meant.length ? sumOf(meant) : kmIn('before')
  return {
    days: days.map(({ date }) => dayText(date, glance.today)).join('、'),
    week: days[0]!.date > shiftDateKey(mondayOf(glance.today), 6) ? '下周' : '这周',
    count: days.length,
    before: shortNumber(before),
    after: shortNumber(before + kmIn('after') - kmIn('before')),
    now: madeIn(glance),
  }
}

export function swapFigures(glance: Glance) {
  const [one, other] = swappedDays(glance) ?? []
  return one && other ? { one: dayText(one, glance.today), other: dayText(other, glance.today) } : {}
}

/** Only if the question names a single day. For the day of the next session after today, only `planned` is known. */
export function dayFigures(glance: Glance) {
  const { today } = glance
  const [day, another] = requestedDays(glance)
  if (!day || another) return {}
  const name = dayText(day, today)
  const session = adjustedOn(glance, day).map(sessionText).join('、')
  // An injured runner trains less than the calendar says.
  const planned = session && `${name}${bodySituations.injured(glance) ? '练' : '现在排的是'}${session}`
  if (day === plannedAhead(glance).find((due) => due.day > today)?.day) return { planned }
  return session ? { name, session, planned } : { free: name }
}

/** For questions from the training portrait: the kind's name, a day for one more, and the figures in 近 16 周共 32 次 */
export function kindFigures(glance: Glance) {
  const [, weeks, count] = /近\s*(\d+)\s*周共\s*(\d+)\s*次/.exec(glance.parsed.text) ?? []
  const day = freeDayForSession(glance)
  return { name: glance.parsed.name, day: day && dayText(day, glance.today), weeks, count }
}

export function requestedSessionText(glance: Glance): string | undefined {
  const due = sessionAskedAbout(glance)
  const session = due && adjustedSession(glance, due.session).session
  return session ? sessionText(session) : undefined
}

/**
 * Whether a hard session ends up on the day before or after another hard one, or a long one beside another long one. A
 * hard one beside a long one is usual.
 */
function movesBesideHard(glance: Glance): boolean {
  const days = planChanges(glance) ?? []
  return [isHard, isLong].some((isHeavy) => {
    const isMeant = (details: TrainSetDetails) => isHeavy(sessionOf(details, glance))
    const isHeavyDay = (date: string) =>
      days.find((day) => day.date === date)?.after.some(isMeant) ?? unfinishedOn(glance, date).some(isHeavy)
    return days.some(
      ({ date, before, after }) =>
        after.some((details) => !before.includes(details) && isMeant(details)) &&
        [-1, 1].some((distance) => isHeavyDay(shiftDateKey(date, distance))),
    )
  })
}

export const changeSituations = {
  movesWeekly: (glance: Glance) => glance.parsed.wish?.isWeekly === true && planChanges(glance) !== null,
  movesHard: (glance: Glance) =>
    requestedSessions(glance)
      .slice(0, 1)
      .some(({ session }) => isHard(session)),
  movesBesideHard,
  trades: (glance: Glance) => Boolean(takenBy(glance)),
  /** The session goes to another day, because the requested one already has a run. */
  movesElsewhere(glance: Glance) {
    const [move] = plannedMoves(glance)
    const wanted = move && requestedDayFor(glance, move.day)
    return wanted !== undefined && wanted !== move!.to
  },
  meansOne: (glance: Glance) => requestedSessions(glance).length === 1 && !easesPlan(glance),
  meansSeveral: (glance: Glance) => requestedSessions(glance).length > 1 && !easesPlan(glance),
  /** 这周的间歇, in a week that has none */
  noneSuch: (glance: Glance) =>
    !requestedSessions(glance).length && requestedDays(glance).length > 0 && glance.parsed.kind !== null,
  /** The change adds kilometres, as in 4 组改 5 组. */
  grows(glance: Glance) {
    const { before, after } = changeFigures(glance)
    return Number(after) > Number(before)
  },
  /** The run becomes shorter than the runner asked, and not because of a race. */
  easesFurther(glance: Glance) {
    const [due] = requestedSessions(glance)
    const wanted = due && resizedSession(due.session.plan.details!, sizeOf(glance))
    if (!wanted || adjustedSession(glance, due.session).race) return false
    return Number(changeFigures(glance).after) < Number(shortNumber(kmOf(wanted)))
  },
  changesPace(glance: Glance) {
    const { wish, pace } = glance.parsed
    return wish?.amount ? wish.amount.unit === 'secondsPerKm' : pace !== null && !easesPlan(glance)
  },
  asksGentle,
  asksOther: wantsOtherSport,
}
