import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, zonedTimeOfDay, type DateKey } from '../../src/lib/time.ts'
import {
  isPlanned,
  plannedSession,
  remainingKm,
  unfinishedSessions,
  type PlannedSession,
} from '../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { weekdayName } from '../../src/training/format.ts'
import { timeZoneOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { bodySignals, limitsOn, mayRun } from './limits.ts'
import { adjustedSession, isAfterRace, isDemanding, isHard } from './adjusting.ts'
import { calendarAt, DAYS_AHEAD } from './glance-calendar.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'
import { runInQuestion } from './which-run.ts'
import { dateText, dayText, shortNumber, tableOf } from './words.ts'

/** The planned sessions, before and after they are adjusted to the body and to races */

/** The day's unfinished sessions, by priority */
export function unfinishedOn(glance: Glance, day: DateKey): PlannedSession[] {
  const { sessions } = calendarAt(glance).day(day)
  if (day !== glance.today) return unfinishedSessions(sessions)
  const [hours = 0, minutes = 0] = zonedTimeOfDay(glance.now, timeZoneOf(glance.world, glance.userId))
    .split(':')
    .map(Number)
  return unfinishedSessions(sessions, hours * 60 + minutes)
}

/** The day's unfinished sessions after adjustments, without those that are dropped */
export const adjustedOn = (glance: Glance, day: DateKey): PlannedSession[] =>
  unfinishedOn(glance, day).flatMap((session) => adjustedSession(glance, session).session ?? [])

/** The ids of today's sessions that are dropped because of the body, not because of a race */
export const ruledOutToday = (glance: Glance): ReadonlySet<number> =>
  new Set(
    unfinishedOn(glance, glance.today).flatMap((session) => {
      const { session: adjusted, race } = adjustedSession(glance, session)
      return adjusted || race ? [] : session.plan.id
    }),
  )

export interface DatedSession {
  day: DateKey
  session: PlannedSession
}

type SessionsOn = (glance: Glance, day: DateKey) => PlannedSession[]
const datedSessions = (on: SessionsOn, glance: Glance, days: readonly DateKey[]): DatedSession[] =>
  days.flatMap((day) => on(glance, day).map((session) => ({ day, session })))
/** The unfinished sessions of the next four weeks, as planned */
export const plannedAhead = memoize((glance) =>
  datedSessions(unfinishedOn, glance, datesFrom(glance.today, DAYS_AHEAD)),
)
/** The unfinished sessions of the next four weeks, after adjustments */
export const adjustedAhead = memoize((glance) =>
  datedSessions(adjustedOn, glance, datesFrom(glance.today, DAYS_AHEAD)),
)
/** A team's session is in several people's calendars, so nobody can move it in their own. */
export const isOfTeam = ({ session }: DatedSession): boolean => session.entry.source === 'team'
export const ownPlannedAhead = memoize((glance) => plannedAhead(glance).filter((due) => !isOfTeam(due)))

/**
 * 长距离 26 公里, or 长距离剩下的 18 公里 if part of it was done. The amount is left out for races and other sports, and if the name
 * has a number, as in 6 × 1000 米.
 */
export function sessionText(session: PlannedSession): string {
  const { name, target, isRun, isRace, km } = session
  if (!isRun || isRace || !target || /\d/.test(name)) return name
  return remainingKm(session) < km
    ? `${name}剩下的 ${shortNumber(remainingKm(session))} 公里`
    : `${name} ${target}`
}

export { isHard }

// ---- Today, next ----

const todays = (glance: Glance) => adjustedOn(glance, glance.today)[0]
const next = (glance: Glance) => adjustedAhead(glance).find(({ day }) => day > glance.today)

/** Runners who mustn't run aren't reminded of the next session. */
const dueFigures = (due: DatedSession | undefined, glance: Glance) =>
  due && mayRun(glance) ? { day: dayText(due.day, glance.today), session: sessionText(due.session) } : {}

/** Why today is easier than planned. The text makes no sense on other days. */
export function whyEasy(glance: Glance): string {
  const [session] = unfinishedOn(glance, glance.today)
  const race = session && adjustedSession(glance, session).race
  const [signal] = bodySignals(glance)
  // Runners remember a race better than an earlier break.
  if (signal && !(race && signal.code === 'RESTED')) return signal.detail
  if (isAfterRace(glance, glance.today)) return '刚比完赛'
  return '快要比赛了'
}

export const todayFigures = (glance: Glance) => {
  const session = todays(glance)
  return { session: session && sessionText(session), whyEasy: whyEasy(glance) }
}
export const nextFigures = (glance: Glance) => dueFigures(next(glance), glance)
export const nextHardFigures = (glance: Glance) =>
  dueFigures(
    adjustedAhead(glance).find(({ day, session }) => day > glance.today && isHard(session)),
    glance,
  )

// ---- Weeks ----

const nextMonday = ({ today }: Glance) => shiftDateKey(mondayOf(today), 7)

/** The kilometres that are still planned this week, of all sports */
export const remainingKmThisWeek = (glance: Glance) =>
  sumOf(
    adjustedAhead(glance)
      .filter(({ day }) => day < nextMonday(glance))
      .map(({ session }) => remainingKm(session)),
  )

/** The higher, the more demanding */
const demand = ({ session }: DatedSession) =>
  (session.isRace ? 2000 : isHard(session) ? 1000 : 0) + session.km

export function nextWeekFigures(glance: Glance) {
  const runs = datedSessions(adjustedOn, glance, datesFrom(nextMonday(glance))).filter(
    ({ session }) => session.isRun,
  )
  const [key] = [...runs].sort((a, b) => demand(b) - demand(a))
  if (!key) return {}
  return {
    km: shortNumber(sumOf(runs.map(({ session }) => session.km))),
    key: sessionText(key.session),
    keyDay: weekdayName(key.day),
    table: tableOf(
      ['周几', '课', '公里'],
      runs.map(({ day, session }) => [
        weekdayName(day),
        session.name,
        session.km ? shortNumber(session.km) : '—',
      ]),
    ),
  }
}

/** One row for each session, whether it is a run or not */
const daysTable = (glance: Glance, days: readonly DateKey[]): string | undefined => {
  const dues = datedSessions(adjustedOn, glance, days)
  const rows = dues.map(({ day, session }) => [
    dateText(day),
    sessionText(session),
    session.isRace ? '比赛' : isHard(session) ? '重点' : '',
  ])
  return rows.length ? tableOf(['哪天', '课', ''], rows) : undefined
}

export const aheadFigures = (glance: Glance) => ({
  thisWeek: daysTable(
    glance,
    datesFrom(glance.today, 7).filter((day) => day < nextMonday(glance)),
  ),
  twoWeeks: daysTable(glance, datesFrom(glance.today, 14)),
})

// ---- Behind ----

/** The session to which the run in question is linked, unless it is a team's */
function planOfLastRun(glance: Glance): PlannedSession | undefined {
  const planId = runInQuestion(glance)?.activity.item.trainResult.correspondingTrainSetId
  const plan = planId && diaryOf(glance.world, glance.userId).trainSets.find(({ id }) => id === planId)
  return plan ? plannedSession(planEntryFromSchedule(plan, glance.today)) : undefined
}
export function plannedForLastRun(glance: Glance): string | undefined {
  const plan = planOfLastRun(glance)
  return plan && sessionText(plan)
}

// ---- Situations ----

export const planSituations = {
  /** There are sessions in the next seven days that the runner may change. */
  ownPlan: (glance: Glance) => ownPlannedAhead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  planned: (glance: Glance) => plannedAhead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  hardToday: (glance: Glance) => adjustedOn(glance, glance.today).some(isHard),
  /** Hard, long or a key session: nothing for somebody who is tired */
  demandingToday: (glance: Glance) => adjustedOn(glance, glance.today).some(isDemanding),
  easyToday(glance: Glance) {
    const session = todays(glance)
    return session !== undefined && session.isRun && !session.isRace && !isHard(session)
  },
  /** No hard training today: the body allows less, a race was just run, or today's session was eased or dropped. */
  easyDays(glance: Glance) {
    const [planned] = unfinishedOn(glance, glance.today)
    return (
      limitsOn(glance).allowed === 'less' || isAfterRace(glance, glance.today) || todays(glance) !== planned
    )
  },
  restToday: (glance: Glance) => !todays(glance) && !runsOfDays(glance, 1).length,
  /** A run that was planned for this week was left out, and no unplanned run made up for it. */
  missed(glance: Glance) {
    const days = datesFrom(mondayOf(glance.today)).filter((day) => day < glance.today)
    const waiting = days
      .flatMap((day) => calendarAt(glance).day(day).sessions)
      .filter(isPlanned)
      .filter(({ isRun, completion }) => isRun && !completion)
    const unplanned = runsOfDays(glance, days.length + 1).filter(({ entry }) => !entry.planned)
    return waiting.length > unplanned.length
  },
}
