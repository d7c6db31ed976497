import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, zonedTimeOfDay, type DateKey } from '../../src/lib/time.ts'
import { openDayBook } from '../../src/training/days/day-book.ts'
import {
  isPlanned,
  openPlans,
  plannedSession,
  type PlannedSession,
} from '../../src/training/days/sessions.ts'
import { PURPOSE_LABELS } from '../../src/training/load/training-days.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { weekdayName } from '../../src/training/format.ts'
import { zoneOf } from '../people.ts'
import { sessionsInCalendar } from '../teams/sessions.ts'
import { diaryOf, scheduleBetween } from '../training/diary.ts'
import { stoppingInjury } from '../../src/training/body/injury.ts'
import { openInjuries } from './body.ts'
import { activitiesOfDays, once, runsOfDays, type Glance } from './glance.ts'
import { lastRun } from './which-run.ts'
import { dateText, dayText, shortNumber, tableOf } from './words.ts'

/** What is planned, read as the calendar reads it */

const DAYS_BACK = 14
const DAYS_AHEAD = 28

/** As it stood at the moment of the glance */
const dayBook = once((glance) => {
  const { world, userId, today } = glance
  const [from, to] = [shiftDateKey(today, -DAYS_BACK), shiftDateKey(today, DAYS_AHEAD)]
  const activities = activitiesOfDays(glance, DAYS_BACK + 1)
  const schedule = scheduleBetween({ ...diaryOf(world, userId), activities }, from, to)
  const done = new Set(activities.map(({ item }) => item.trainResult.id))
  const soloTrainSets = schedule.soloTrainSets.map((plan) =>
    done.has(plan.correspondingTrainResultId ?? 0)
      ? plan
      : { ...plan, correspondingTrainResultId: null, completionPercentage: null },
  )
  const { parted } = diaryOf(world, userId)
  const teamTrainSets = sessionsInCalendar(world, userId, { from, to, today })
  return openDayBook({ ...schedule, soloTrainSets, teamTrainSets }, today, { id: userId, joined: '', parted })
})

/** What stands in the calendar and isn't done */
export const openOn = (glance: Glance, day: DateKey): PlannedSession[] =>
  openPlans(dayBook(glance).day(day).sessions)

/** What is still to do on a day, in the order in which it leads it; nothing today for who must rest */
export function plansOn(glance: Glance, day: DateKey): PlannedSession[] {
  if (day !== glance.today) return openOn(glance, day)
  if (stoppingInjury(openInjuries(glance))) return []
  const [hours = 0, minutes = 0] = zonedTimeOfDay(glance.now, zoneOf(glance.world, glance.userId))
    .split(':')
    .map(Number)
  return openPlans(dayBook(glance).day(day).sessions, hours * 60 + minutes)
}

export interface Due {
  day: DateKey
  session: PlannedSession
}

const duesOf = (glance: Glance, days: readonly DateKey[]): Due[] =>
  days.flatMap((day) => plansOn(glance, day).map((session) => ({ day, session })))
/** All that is still to do in the next four weeks */
export const ahead = once((glance) => duesOf(glance, datesFrom(glance.today, DAYS_AHEAD)))
/** It stands in the calendars of several, so nobody moves it in their own. */
export const isOfTeam = ({ session }: Due): boolean => session.entry.source === 'team'
export const ownAhead = once((glance) => ahead(glance).filter((due) => !isOfTeam(due)))

/** 长距离 26 公里; 6 × 1000 米 and 节奏跑 8 公里 say it already */
export const inWords = ({ name, target, isRun, isRace }: PlannedSession) =>
  isRun && !isRace && target && !/\d/.test(name) ? `${name} ${target}` : name

const HARD = new Set(
  (['threshold', 'critical', 'interval', 'speed', 'sprint'] as const).map((effort) => PURPOSE_LABELS[effort]),
)
export const isHard = ({ isRun, isRace, effort, name }: PlannedSession) =>
  isRun && !isRace && (HARD.has(effort) || name.includes('坡'))

// ---- Today, next ----

const todays = (glance: Glance) => plansOn(glance, glance.today)[0]
const next = (glance: Glance) => ahead(glance).find(({ day }) => day > glance.today)

const dueFigures = (due: Due | undefined, { today }: Glance) =>
  due ? { day: dayText(due.day, today), session: inWords(due.session) } : {}

export const todayFigures = (glance: Glance) => {
  const session = todays(glance)
  return session ? { session: inWords(session) } : {}
}
export const nextFigures = (glance: Glance) => dueFigures(next(glance), glance)
export const nextHardFigures = (glance: Glance) =>
  dueFigures(
    ahead(glance).find(({ day, session }) => day > glance.today && isHard(session)),
    glance,
  )

// ---- Weeks ----

const nextMonday = ({ today }: Glance) => shiftDateKey(mondayOf(today), 7)

/** What this week still has to bring */
export const leftKm = (glance: Glance) =>
  sumOf(
    ahead(glance)
      .filter(({ day }) => day < nextMonday(glance))
      .map(({ session }) => session.km),
  )

/** Of two the one that asks for more */
const demand = ({ session }: Due) => (session.isRace ? 2000 : isHard(session) ? 1000 : 0) + session.km

export function nextWeekFigures(glance: Glance) {
  const runs = duesOf(glance, datesFrom(nextMonday(glance))).filter(({ session }) => session.isRun)
  const [key] = [...runs].sort((a, b) => demand(b) - demand(a))
  if (!key) return {}
  return {
    km: shortNumber(sumOf(runs.map(({ session }) => session.km))),
    key: inWords(key.session),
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

/** Day by day, with what isn't a run too */
const daysTable = (glance: Glance, days: readonly DateKey[]): string | undefined => {
  const dues = duesOf(glance, days)
  const rows = dues.map(({ day, session }) => [
    dateText(day),
    inWords(session),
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

/** The session that the last run carried out */
function planOfLastRun(glance: Glance): PlannedSession | undefined {
  const planId = lastRun(glance)?.activity.item.trainResult.correspondingTrainSetId
  const plan = planId && diaryOf(glance.world, glance.userId).trainSets.find(({ id }) => id === planId)
  return plan ? plannedSession(planEntryFromSchedule(plan, glance.today)) : undefined
}
export function plannedForLastRun(glance: Glance): string | undefined {
  const plan = planOfLastRun(glance)
  return plan && inWords(plan)
}

// ---- Situations ----

export const planSituations = {
  /** The next session is one that the team runs together. */
  teamAhead: (glance: Glance) => ahead(glance).slice(0, 1).some(isOfTeam),
  /** Of the plan that he may change */
  ownPlan: (glance: Glance) => ownAhead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  planned: (glance: Glance) => ahead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  hardToday: (glance: Glance) => plansOn(glance, glance.today).some(isHard),
  easyToday(glance: Glance) {
    const session = todays(glance)
    return session !== undefined && session.isRun && !session.isRace && !isHard(session)
  },
  restToday: (glance: Glance) => !todays(glance) && !runsOfDays(glance, 1).length,
  /** Unless it was made up for on another day */
  missed(glance: Glance) {
    const days = datesFrom(mondayOf(glance.today)).filter((day) => day < glance.today)
    const waiting = days
      .flatMap((day) => dayBook(glance).day(day).sessions)
      .filter(isPlanned)
      .filter(({ isRun, completion }) => isRun && !completion)
    const unplanned = runsOfDays(glance, days.length + 1).filter(({ entry }) => !entry.planned)
    return waiting.length > unplanned.length
  },
}
