import type { ScheduleData, TrainResultItem, TrainSet } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { buildDayStrip, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey, type DayCell } from '@/lib/time'
import { allowsRuns, isRuledOutBy, type AllowedTraining } from '../body/injury'
import { activityEntryFromRecord } from '../entries/activity-entries'
import { CERTAIN_MATCH, lengthMatchScoreOf, likeness } from '../entries/likeness'
import { isPlannedRace, planEntryFromSchedule, planEntryFromTeamPlan } from '../entries/plan-entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '../entries/plan-match'
import { planEntryKey, type PlanEntry, type TrainingEntry } from '../entries/entries'
import { isPartOfPlan } from '../plan/session-ref'
import { findClaimPairs, likelyRuns, type ClaimPair, type UnlinkedPairs } from './claims'
import { sortByPriority } from './order'
import {
  asRace,
  doneSession,
  isCutShort,
  isDone,
  isPartlyDone,
  isPlanned,
  isProposed,
  isSkipped,
  isUnfinished,
  plannedSession,
  remainingKm,
  unfinishedSessions,
  type CalendarSession,
  type DoneSession,
  type PlannedSession,
} from './sessions'

export interface CalendarDay extends DayCell {
  /** False until the day has been read */
  isKnown: boolean
  /** The day lies before the runner's account was created. */
  isBeforeAccount: boolean
  /** A plan covers the day and leaves it free. */
  isRest: boolean
  /**
   * Nothing is planned, apart from sessions that were declined or done on another day, and no activity of the day was
   * done for a plan.
   */
  isFree: boolean
  /** Nothing more should be run, because of an injury or after a race. */
  isOff: boolean
  /** Activities by their start, then planned sessions in the order of `sortByPriority` */
  sessions: CalendarSession[]
  /** All planned sessions but proposals, even those that `sessions` shows only as the run that carried them out */
  plans: PlannedSession[]
  claims: ClaimPair[]
  doneKm: number
  /** Still to do, missed or proposed */
  plannedKm: number
}

interface Records {
  results: TrainResultItem[]
  own: TrainSet[]
  teams: TrainSet[]
}

export interface RunnerCalendar {
  source: ScheduleData
  today: DateKey
  day: (date: DateKey) => CalendarDay
  /**
   * Sessions that needn't be done any more, though no run is linked to them: a run clearly was the session, or a race
   * was run that day.
   */
  settled: () => PlannedSession[]
}

const MINOR_KM = 3
const MINOR_SHARE = 0.4

/** A short run beside a much longer activity is no training of its own; strength training beside it is. */
function markMinor(done: DoneSession[]): DoneSession[] {
  const longest = Math.max(0, ...done.map(({ km }) => km))
  if (done.length < 2 || !longest) return done
  return done.map((session) => ({
    ...session,
    isMinor: session.isRun && session.km < MINOR_KM && session.km < MINOR_SHARE * longest,
  }))
}

const rested = (plan: PlannedSession): PlannedSession =>
  isUnfinished(plan.outcome) ? { ...plan, outcome: 'rested' } : plan

/**
 * The outcome of sessions that aren't part of the day itself, such as proposals: a run without a session may have been
 * one of them, and if the day `isOff`, none needs to be done.
 */
export function withOutcomesOn(
  { sessions, plans, isToday, isOff }: CalendarDay,
  beside: readonly PlannedSession[],
): PlannedSession[] {
  const free = sessions.filter(isDone).filter((run) => !plans.some(({ ran }) => ran === run))
  const likely = likelyRuns(beside, free, isToday)
  return beside.map((plan) => {
    const ran = likely.get(plan)
    if (ran) return { ...plan, ran, outcome: 'likely' }
    return isOff ? rested(plan) : plan
  })
}

const NOTHING: Records = { results: [], own: [], teams: [] }

interface Runner {
  id: number | null
  /** The day on which the account was created; empty if unknown */
  joined: DateKey
  /** Runs that the runner unlinked from a session aren't matched with it again. */
  unlinked?: UnlinkedPairs
}

/** What one day needs to know of the others */
interface Around {
  /** The activity that is linked to a session, on whatever day */
  runFor: (source: PlanEntry['source'], id: number) => TrainResultItem | undefined
  /** The last day that a plan covers in that week; empty if it covers none */
  coveredUntil: (date: DateKey) => DateKey
}
const NOTHING_AROUND: Around = { runFor: () => undefined, coveredUntil: () => '' }

function buildDay(
  date: DateKey,
  today: DateKey,
  records: Records | null,
  { id, joined, unlinked }: Runner,
  { runFor, coveredUntil }: Around,
): CalendarDay {
  const { results, own, teams } = records ?? NOTHING
  const byStart = [...results].sort((a, b) => (a.trainResult.date < b.trainResult.date ? -1 : 1))
  const races = new Set<number | null>(own.filter(isPlannedRace).map((plan) => plan.id))
  const runs = markMinor(
    byStart.map((item) =>
      doneSession(activityEntryFromRecord(item), races.has(personalTrainSetIdOf(item.trainResult))),
    ),
  )

  /** Links and the runner's own decisions come first; only then are runs matched by their likeness. */
  function withOutcome(plan: PlannedSession): PlannedSession {
    const { completion, plan: record } = plan
    const item = runFor(plan.entry.source, record.id)
    const isPast = date < today
    if (item || completion === 100) {
      const run = runs.find(({ entry }) => entry.raw === item)
      const ran = run ?? (item ? doneSession(activityEntryFromRecord(item), plan.isRace) : null)
      return { ...plan, ran, outcome: isCutShort(plan) && !isPast ? 'ahead' : 'done' }
    }
    if (isSkipped(plan)) return { ...plan, outcome: 'skipped' }
    if (id !== null && record.declinedUsers?.includes(id)) return { ...plan, outcome: 'declined' }
    return { ...plan, outcome: isPast ? 'missed' : 'ahead' }
  }
  const planned = [
    ...own.map((plan) =>
      plannedSession(planEntryFromSchedule(plan, today, Boolean(runFor('personal', plan.id)))),
    ),
    ...teams.map((plan) => plannedSession(planEntryFromTeamPlan(plan, today, id))),
  ]
  const known = sortByPriority(planned).map(withOutcome)
  const likely = likelyRuns(known, runs, date === today, unlinked)
  const raced = new Map([...likely].flatMap(([plan, run]) => (plan.isRace ? [[run, asRace(run)]] : [])))
  const done = runs.map((run) => raced.get(run) ?? run)
  const taken = new Set(likely.values())
  const begun = likelyRuns(
    known.filter((plan) => !likely.has(plan) && !plan.facts.reps),
    runs.filter((run) => !taken.has(run)),
    date === today,
    unlinked,
    0,
  )
  const matched = known.map((plan): PlannedSession => {
    const ran = likely.get(plan)
    if (ran) return { ...plan, ran: raced.get(ran) ?? ran, outcome: 'likely' }
    return begun.has(plan) ? { ...plan, begunKm: begun.get(plan)!.km } : plan
  })
  const racesRun = done.filter(({ isRace }) => isRace)
  /**
   * A planned race that is as long as the one that was run is the same race: the plan and the profile may both list it.
   * It doesn't matter whether the runner finished.
   */
  const isAnotherRace = ({ isRace, km, entry }: PlannedSession) =>
    isRace &&
    racesRun.every((run) => {
      const linked = matched.find(({ ran }) => ran === run)
      return (
        (km && linked?.km ? likeness(km, linked.km) : lengthMatchScoreOf(entry.details, run.entry.raw)) <
        CERTAIN_MATCH
      )
    })
  const plans = matched.map((plan) =>
    racesRun.length && !plan.ran && !isAnotherRace(plan) ? rested(plan) : plan,
  )

  /** A session that a linked run of the same day carried out shows only as that run, unless part of it is left. */
  const sessions = [
    ...done,
    ...plans.filter((plan) => plan.outcome === 'likely' || isPartlyDone(plan) || !done.includes(plan.ran!)),
  ]
  const asksNothing = (session: CalendarSession) =>
    isPlanned(session) ? session.outcome === 'declined' || session.outcome === 'done' : !session.entry.planned
  return {
    ...buildDayStrip(date, today, 1)[0]!,
    isKnown: records !== null,
    isBeforeAccount: date < joined,
    isRest: date <= coveredUntil(date) && plans.every(({ outcome }) => outcome === 'declined'),
    isFree: records !== null && sessions.every(asksNothing),
    isOff: racesRun.length > 0,
    sessions,
    plans,
    claims: findClaimPairs(sessions),
    doneKm: sumOf(done.map(({ km }) => km)),
    plannedKm: sumOf(unfinishedSessions(sessions).map(remainingKm)),
  }
}

const keyOf = (source: PlanEntry['source'], id: number) => `${source} ${id}`

/** Goes through all records once, and collects what each day needs to know of the others. */
function readAround({ trainResults, soloTrainSets }: ScheduleData): Around {
  const runs = new Map<string, TrainResultItem>()
  for (const item of trainResults) {
    const teamId = teamTrainSetIdOf(item.trainResult)
    const id = teamId ?? personalTrainSetIdOf(item.trainResult)
    if (id) runs.set(keyOf(teamId ? 'team' : 'personal', id), item)
  }
  /**
   * The last day that a plan covers in a week, by that week's Monday. A plan's weeks without sessions count if a later
   * one has some.
   */
  const covered = new Map<DateKey, DateKey>()
  for (const { date, details } of soloTrainSets.filter(isPartOfPlan)) {
    const monday = mondayOf(date)
    const race = details?.planRaceDate?.slice(0, 10)
    for (let week = 0; week < (details?.planWeek ?? 1); week++) {
      const sunday = shiftDateKey(monday, WEEK_LENGTH * (1 - week) - 1)
      covered.set(shiftDateKey(monday, -WEEK_LENGTH * week), race && race < sunday ? race : sunday)
    }
  }
  return {
    runFor: (source, id) => runs.get(keyOf(source, id)),
    coveredUntil: (date) => covered.get(mondayOf(date)) ?? '',
  }
}

function buildCalendar(source: ScheduleData, today: DateKey, runner: Runner): RunnerCalendar {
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

  const around = readAround(source)
  const days = new Map<DateKey, CalendarDay>()
  function dayOf(date: DateKey) {
    let day = days.get(date)
    if (!day) days.set(date, (day = buildDay(date, today, records.get(date) ?? NOTHING, runner, around)))
    return day
  }
  const hasUnlinked = ({ own, teams }: Records) =>
    own.some(({ id }) => !around.runFor('personal', id)) || teams.some(({ id }) => !around.runFor('team', id))
  return {
    source,
    today,
    day: dayOf,
    settled: () =>
      [...records]
        .filter(([, day]) => day.results.length && hasUnlinked(day))
        .flatMap(([date]) => dayOf(date).plans)
        .filter(({ outcome }) => outcome === 'likely' || outcome === 'rested'),
  }
}

const calendars = new WeakMap<ScheduleData, { calendar: RunnerCalendar; runner: Runner }>()

/**
 * The calendar of one answer of the service, the same for every view. Each day is built when it is first requested, and
 * then stays the same object.
 */
export function runnerCalendar(source: ScheduleData, today: DateKey, runner: Runner): RunnerCalendar {
  const known = calendars.get(source)
  const isCurrent =
    known?.calendar.today === today &&
    known.runner.id === runner.id &&
    known.runner.joined === runner.joined &&
    known.runner.unlinked === runner.unlinked
  if (isCurrent) return known.calendar
  const calendar = buildCalendar(source, today, runner)
  calendars.set(source, { calendar, runner })
  return calendar
}

/** Leaves out the sessions in `settled`: the runner can still link a run to them, but needn't do them any more. */
export function withoutSettled(
  entries: readonly TrainingEntry[],
  calendars: readonly RunnerCalendar[],
): TrainingEntry[] {
  const done = new Set(calendars.flatMap((calendar) => calendar.settled()).map(({ key }) => key))
  return entries.filter((entry) => entry.kind === 'activity' || !done.has(planEntryKey(entry)))
}

/** The day with its proposed sessions */
export function withProposals(day: CalendarDay, proposed: readonly PlannedSession[]): CalendarDay {
  const sessions = [...day.sessions, ...withOutcomesOn(day, proposed)]
  return {
    ...day,
    sessions,
    isRest: day.isRest && !proposed.length,
    isFree: day.isFree && !proposed.length,
    plannedKm: sumOf(unfinishedSessions(sessions).map(remainingKm)),
  }
}

/** Marks what injuries rule out as `rested`. Somebody who mustn't run is asked neither to run nor to lift weights. */
export function withAllowance(day: CalendarDay, allowed: AllowedTraining = 'nothing'): CalendarDay {
  if (allowsRuns(allowed)) return day
  const marked = (plan: PlannedSession) => (isRuledOutBy(allowed, plan.entry.details) ? rested(plan) : plan)
  const sessions = day.sessions.map((session) => (isPlanned(session) ? marked(session) : session))
  const plannedKm = sumOf(unfinishedSessions(sessions).map(remainingKm))
  return { ...day, isOff: true, sessions, plans: day.plans.map(marked), plannedKm }
}

/**
 * The sessions to show beside the offers to link a run. Left out are sessions that a run clearly was, and on past days
 * those that an offer names.
 */
export function sessionsBesideClaims({ isToday, sessions, claims }: CalendarDay): CalendarSession[] {
  const claimed = new Set<CalendarSession>(isToday ? [] : claims.map(({ plan }) => plan))
  return sessions.filter(
    (session) => !claimed.has(session) && !(isPlanned(session) && session.outcome === 'likely'),
  )
}

/** Kilometres that are still to do on these days, without missed sessions and proposals */
export const remainingKmOf = (days: readonly CalendarDay[]): number =>
  sumOf(
    days
      .filter(({ isToday, isFuture }) => isToday || isFuture)
      .flatMap(({ sessions }) => unfinishedSessions(sessions))
      .filter((plan) => !isProposed(plan))
      .map(remainingKm),
  )

export const unknownDay = (date: DateKey, today: DateKey): CalendarDay =>
  buildDay(date, today, null, { id: null, joined: '' }, NOTHING_AROUND)
