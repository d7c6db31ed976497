import type { ScheduleData, TrainResultItem, TrainSet } from '@/lib/api/records'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import { buildDayStrip, type DateKey, type DayCell } from '@/lib/time'
import { activityEntryFromRecord } from '../entries/activity-entries'
import { planEntryFromSchedule, planEntryFromTeamPlan, standsForRace } from '../entries/plan-entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '../entries/plan-match'
import { findClaimPairs, type ClaimPair } from './claims'
import {
  doneSession,
  isDone,
  isProposed,
  openPlans,
  plannedSession,
  type CalendarSession,
  type DoneSession,
  type PlannedSession,
} from './sessions'

export interface CalendarDay extends DayCell {
  /** False as long as nobody has said what it holds */
  isKnown: boolean
  /** The runner had no journal yet. */
  isBeforeAccount: boolean
  /** Done ones by their start, then the runner's own plans, then his teams' */
  sessions: CalendarSession[]
  claims: ClaimPair[]
  doneKm: number
  /** What is left to run */
  plannedKm: number
}

interface Records {
  results: TrainResultItem[]
  own: TrainSet[]
  teams: TrainSet[]
}

export interface DayBook {
  source: ScheduleData
  today: DateKey
  day: (date: DateKey) => CalendarDay
}

const MINOR_KM = 3
const MINOR_SHARE = 0.4

/** A warm-up beside a long run is no training of its own. */
function markMinor(done: DoneSession[]): DoneSession[] {
  const longest = Math.max(0, ...done.map(({ km }) => km))
  if (done.length < 2 || !longest) return done
  return done.map((session) => ({
    ...session,
    isMinor: session.km < MINOR_KM && session.km < MINOR_SHARE * longest,
  }))
}

/** A session that was done that very day shows as what was done, unless part of it is left. */
function waitingPlans({ results, own, teams }: Records): { own: TrainSet[]; teams: TrainSet[] } {
  const done = results.map(({ trainResult }) => trainResult)
  const ownDone = new Set(done.map(personalTrainSetIdOf))
  const teamsDone = new Set(done.map(teamTrainSetIdOf))
  return {
    own: own.filter(({ id, completionPercentage }) => {
      const completion = finiteNumberOrNull(completionPercentage) ?? 0
      return !ownDone.has(id) || (completion > 0 && completion < 100)
    }),
    teams: teams.filter(({ id }) => !teamsDone.has(id)),
  }
}

const NOTHING: Records = { results: [], own: [], teams: [] }

interface Runner {
  id: number | null
  /** The day of the account; empty where it isn't known */
  joined: DateKey
}

function drawUp(date: DateKey, today: DateKey, records: Records | null, { id, joined }: Runner): CalendarDay {
  const { results, own, teams } = records ?? NOTHING
  const byStart = [...results].sort((a, b) => (a.trainResult.date < b.trainResult.date ? -1 : 1))
  const races = new Set<number | null>(own.filter(standsForRace).map(({ id }) => id))
  const waiting = waitingPlans({ results, own, teams })
  const sessions = [
    ...markMinor(
      byStart.map((item) =>
        doneSession(activityEntryFromRecord(item), races.has(personalTrainSetIdOf(item.trainResult))),
      ),
    ),
    ...waiting.own.map((plan) => plannedSession(planEntryFromSchedule(plan, today))),
    ...waiting.teams.map((plan) => plannedSession(planEntryFromTeamPlan(plan, today, id))),
  ]
  return {
    ...buildDayStrip(date, today, 1)[0]!,
    isKnown: records !== null,
    isBeforeAccount: date < joined,
    sessions,
    claims: findClaimPairs(sessions),
    doneKm: sumOf(sessions.filter(isDone).map(({ km }) => km)),
    plannedKm: sumOf(openPlans(sessions).map(({ km }) => km)),
  }
}

/** The days of one answer of the service. Each is drawn up when somebody first looks at it, and then stays the same. */
export function openDayBook(source: ScheduleData, today: DateKey, runner: Runner): DayBook {
  const records = new Map<DateKey, Records>()
  const of = (text: string) => {
    const date = text.slice(0, 10)
    let found = records.get(date)
    if (!found) records.set(date, (found = { results: [], own: [], teams: [] }))
    return found
  }
  for (const item of source.trainResults) of(item.trainResult.date).results.push(item)
  for (const plan of source.soloTrainSets) of(plan.date).own.push(plan)
  for (const plan of source.teamTrainSets) of(plan.date).teams.push(plan)

  const days = new Map<DateKey, CalendarDay>()
  return {
    source,
    today,
    day(date) {
      let day = days.get(date)
      if (!day) days.set(date, (day = drawUp(date, today, records.get(date) ?? NOTHING, runner)))
      return day
    },
  }
}

/** The day with what waits on it for the runner's yes */
export function withProposals(day: CalendarDay, proposed: readonly PlannedSession[]): CalendarDay {
  const sessions = [...day.sessions, ...proposed]
  return { ...day, sessions, plannedKm: sumOf(openPlans(sessions).map(({ km }) => km)) }
}

/** Still to run of some days. What was missed is not made up for, and what waits for a yes is no plan yet. */
export const kmLeft = (days: readonly CalendarDay[]): number =>
  sumOf(
    days
      .filter(({ isToday, isFuture }) => isToday || isFuture)
      .flatMap(({ sessions }) => openPlans(sessions))
      .filter((plan) => !isProposed(plan))
      .map(({ km }) => km),
  )

export const unknownDay = (date: DateKey, today: DateKey): CalendarDay =>
  drawUp(date, today, null, { id: null, joined: '' })
