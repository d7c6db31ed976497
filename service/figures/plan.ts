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
import { SAME, fitOf } from '../../src/training/entries/likeness.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { weekdayName } from '../../src/training/format.ts'
import { zoneOf } from '../people.ts'
import { sessionsInCalendar } from '../teams/sessions.ts'
import { diaryOf, scheduleBetween } from '../training/diary.ts'
import { openInjuries } from './body.ts'
import { activitiesOfDays, once, runsOfDays, type Glance } from './glance.ts'
import { lastRun } from './which-run.ts'
import { dateText, dayText, shortNumber, tableOf } from './words.ts'

/** What is planned, read as the calendar reads it */

/** All of the last month */
const DAYS_BACK = 62
const DAYS_AHEAD = 28

/** Until when anything of one's own is planned, and four weeks of the team's at least */
const lastPlanned = ({ world, userId, today }: Glance): DateKey =>
  diaryOf(world, userId).trainSets.reduce(
    (last, { date }) => (date > last ? date : last),
    shiftDateKey(today, DAYS_AHEAD),
  )

/** As it stood at the moment of the glance */
const dayBook = once((glance) => {
  const { world, userId, today } = glance
  const [from, to] = [shiftDateKey(today, -DAYS_BACK), lastPlanned(glance)]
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
  if (openInjuries(glance).some(({ status }) => status === 'STOPPED')) return []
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
/** All that is still to do, as far as anything is planned */
export const wholeAhead = once((glance) =>
  duesOf(glance, datesFrom(glance.today, daysBetween(glance.today, lastPlanned(glance)) + 1)),
)
/** What of it comes in the next four weeks */
export const ahead = once((glance) => {
  const end = shiftDateKey(glance.today, DAYS_AHEAD)
  return wholeAhead(glance).filter(({ day }) => day < end)
})
/** It stands in the calendars of several, so nobody moves it in their own. */
export const isOfTeam = ({ session }: Due): boolean => session.entry.source === 'team'
export const isInMorning = ({ session }: Due): boolean => session.plan.details?.slot === 'AM'
/** The whole as it would be with what is drafted */
export const aheadAsDrafted = once((glance): Due[] => {
  const { drafted, today } = glance
  if (!drafted) return wholeAhead(glance)
  const { changes, sessions } = drafted
  const changed = new Set(changes?.days.map(({ date }) => date))
  const made = [
    ...(changes?.days.flatMap(({ date, after }) => after.map((details) => ({ date, details }))) ?? []),
    ...sessions,
  ]
  const dues = made.map(({ date, details }) => ({
    day: date,
    session: plannedSession(planEntryFromSchedule({ id: 0, date, details }, today)),
  }))
  const staying = wholeAhead(glance).filter((due) => isOfTeam(due) || !changed.has(due.day))
  return [...staying, ...dues].sort((one, other) => one.day.localeCompare(other.day))
})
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
export const nextFigures = (glance: Glance) => {
  const due = next(glance)
  return { ...dueFigures(due, glance), half: due && Math.round(due.session.km / 2) }
}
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
export const demand = ({ session }: Due) => (session.isRace ? 2000 : isHard(session) ? 1000 : 0) + session.km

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

/** What was planned on days that are over, and what became of it; nothing further back than two months */
export const behind = (glance: Glance, from: DateKey, to: DateKey): Due[] =>
  datesFrom(shiftDateKey(glance.today, -DAYS_BACK), DAYS_BACK)
    .filter((day) => day >= from && day <= to)
    .flatMap((day) =>
      dayBook(glance)
        .day(day)
        .plans.map((session) => ({ day, session })),
    )
    .filter(({ session }) => ['done', 'likely', 'missed'].includes(session.outcome))

/** A run of the next days that was linked to none and is as this one was planned */
const DAYS_TO_MAKE_UP = 4
export function madeUpOn(glance: Glance, { day, session }: Due): DateKey | undefined {
  const since = daysBetween(day, glance.today)
  return runsOfDays(glance, since).find(
    (run) =>
      run.day <= shiftDateKey(day, DAYS_TO_MAKE_UP) &&
      !run.entry.planned &&
      fitOf(session.plan.details, run.activity.item) >= SAME,
  )?.day
}

// ---- Situations ----

const LONG_KM = 16

export const planSituations = {
  /** The next session is one that the team runs together. */
  teamAhead: (glance: Glance) => ahead(glance).slice(0, 1).some(isOfTeam),
  /** Of the plan that he may change */
  ownPlan: (glance: Glance) => ownAhead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  planned: (glance: Glance) => ahead(glance).some(({ day }) => daysBetween(glance.today, day) <= 7),
  /** 明天能跑吗, on the eve of a long run */
  longTomorrow(glance: Glance) {
    const due = next(glance)
    return (
      /明[天早儿]/.test(glance.question) &&
      due?.day === shiftDateKey(glance.today, 1) &&
      due.session.isRun &&
      !due.session.isRace &&
      due.session.km >= LONG_KM
    )
  },
  /** The day after this one has a long run, whatever is asked. */
  longTomorrowPlanned: (glance: Glance) =>
    plansOn(glance, shiftDateKey(glance.today, 1)).some(({ isRun, km }) => isRun && km >= LONG_KM),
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
