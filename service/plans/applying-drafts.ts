/*
 * Moves a plan draft between its states DRAFT and APPLIED and changes the calendar to match.
 * Applying refreshes the drafted day changes, lets the runner's own races win, cuts the result
 * down to what was chosen, and then takes one of four routes: team sessions, day changes,
 * replacement or plain addition. The draft object is changed in place and keeps, under `applied`,
 * both the exchange made in the calendar and its own earlier content. Undoing and reopening work
 * from that record, so they need a draft that has been applied.
 */
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { amountNotInName, sessionFacts } from '../../src/training/session/facts.ts'
import { todayOf } from '../people.ts'
import { notifyOfWithdrawal } from '../teams/session-notices.ts'
import { teams } from '../teams/teams.ts'
import { cancelForTeam, isUntouched, planForTeam, type Participants } from '../teams/sessions.ts'
import { diaryOf, trainSetWithId } from '../training/diary.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import {
  areEmptiedDaysUntouched,
  changeDays,
  changesAnything,
  isUnchangedSince,
  ownRaceTest,
  refreshChanges,
  replaceableSessions,
  undoReplacement,
  unfinishedTrainSets,
  type CalendarReplacement,
} from './calendar-days.ts'
import type { DraftedSession, PlanDraft } from './draft.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { withOverride, type Override } from './adjustable.ts'

/** Puts drafts into the calendar, and takes them out again. */

/** What the runner chose before the draft was applied */
interface Choices extends Participants {
  /** Only these days are applied. */
  dates?: readonly DateKey[]
  /**
   * Matters only for adjustable drafts without a team or day changes: anything but true adds their
   * sessions beside the existing ones.
   */
  replaceExisting?: boolean
  /**
   * Just the first entry is used, and it adjusts all sessions that are still wanted.
   */
  sessionOverrides?: readonly Override[]
}

/**
 * Nothing is recorded as replaced, since the day's other sessions stay where they are.
 */
function addSessions(world: World, userId: number, sessions: readonly DraftedSession[]): CalendarReplacement {
  const diary = diaryOf(world, userId)
  return { created: sessions.map((session) => planSession(diary, session)!), replaced: [] }
}

/** Replaces all that is still to do on these days, except the runner's own races. */
function replaceDays(
  world: World,
  userId: number,
  dates: readonly DateKey[],
  sessions: readonly DraftedSession[],
): CalendarReplacement {
  const diary = diaryOf(world, userId)
  const isOwnRace = ownRaceTest(world, userId)
  // A date without drafted sessions still gets an entry, with at most races in `after`, so a
  // planned day of rest clears its day. The Set compares by identity: a race that is also among
  // the sessions with the same details object is kept once.
  const days = dates.map((date) => {
    const races = unfinishedTrainSets(diary, date).filter(isOwnRace)
    const drafted = sessions.filter((session) => session.date === date)
    return { date, after: [...new Set([...races, ...drafted].map(({ details }) => details!))] }
  })
  return changeDays(world, userId, days, { source: 'CHAT' })
}

/** The draft's sessions. On the day of their own race, runners only race, whatever was drafted. */
export function sessionsWithRaces(world: World, { userId, dates, sessions }: PlanDraft): DraftedSession[] {
  const isOwnRace = ownRaceTest(world, userId)
  // Without `dates`, no race is found and the drafted sessions are merely sorted. Races that the
  // runner skipped don't count.
  const races = diaryOf(world, userId).trainSets.filter(
    (one) => dates?.includes(one.date) && isOwnRace(one) && !one.details!.planSkipped,
  )
  // A race that already has a result still keeps drafted sessions off its day, but `toRun` leaves
  // it out so that it isn't planned again.
  const others = sessions.filter(({ date }) => races.every((race) => race.date !== date))
  const toRun = races.filter(({ correspondingTrainResultId }) => !correspondingTrainResultId)
  return [...others, ...toRun.map(({ date, details }) => ({ date, details: details! }))].sort((one, other) =>
    one.date < other.date ? -1 : Number(one.date > other.date),
  )
}

/** Other sessions on the same days, which the runner may want to remove */
const sessionsBeside = (world: World, userId: number, created: readonly TrainSet[]) =>
  replaceableSessions(world, userId, created)
    .filter((session) => !created.includes(session) && !session.details?.raceGoalId)
    .map(({ id, date, details }) => {
      const facts = sessionFacts(details)
      return {
        trainSetId: id,
        date,
        weekday: weekdayName(date),
        name: facts.title,
        amount: amountNotInName(facts.title ?? '', facts),
        past: false,
      }
    })

type Content = Pick<PlanDraft, 'sessions' | 'dates' | 'changes'>

/** Leaves out past days and days that the runner didn't choose, and adjusts the sessions as they wish. */
function wantedOf({ sessions, dates, changes }: Content, today: DateKey, choices: Choices): Content {
  const { dates: chosen, sessionOverrides: [override] = [] } = choices
  // Today still counts. If no dates were chosen, all days from today on are wanted, whereas an
  // empty list wants none. With today the 10th and the 9th and 12th chosen, only the 12th is left.
  const isWanted = ({ date }: { date: DateKey }) => date >= today && (chosen?.includes(date) ?? true)
  return {
    dates: dates?.filter((date) => isWanted({ date })),
    sessions: sessions
      .filter(isWanted)
      .map((session) =>
        override ? { ...session, details: withOverride(session.details, override) } : session,
      ),
    changes: changes && { ...changes, days: changes.days.filter(isWanted) },
  }
}

/** Returns the added sessions and others on the same days, or an error code if the draft couldn't be applied. */
export function applyDraft(world: World, draft: PlanDraft, choices: Choices = {}) {
  const { userId, teamId, isWritten, adjustable } = draft
  const drafted: Content = { sessions: draft.sessions, dates: draft.dates, changes: draft.changes }
  const diary = diaryOf(world, userId)
  // The calendar may have changed since the draft was made, so the day changes are compared with
  // it again before anything is written.
  const days = draft.changes && refreshChanges(diary, draft.changes.days)
  if (days && !days.some(changesAnything)) return 'plan-day-changes-stale'
  const standing = {
    ...drafted,
    sessions: sessionsWithRaces(world, draft),
    changes: draft.changes && { ...draft.changes, days: days! },
  }
  const wanted = wantedOf(standing, todayOf(world, userId), choices)
  // `dates` can include days without sessions, which are then cleared too. If it is missing, only
  // the days of the sessions themselves are replaced.
  const { sessions, changes, dates = sessions.map(({ date }) => date) } = wanted
  if (!sessions.length && !changes?.days.length) return 'generated-plan-outdated'

  // A draft that is neither adjustable nor written replaces its days, while a written one is added
  // beside what is there.
  const isInstead = adjustable ? choices.replaceExisting === true : !isWritten
  const team = teams(world).find(({ id }) => id === teamId)
  const exchange = team
    ? planForTeam(world, team, sessions, choices)
    : changes
      ? changeDays(world, userId, changes.days, { source: 'CHAT', reason: changes.reason })
      : isInstead
        ? replaceDays(world, userId, [...new Set(dates)], sessions)
        : addSessions(world, userId, sessions)
  if (typeof exchange === 'string') return exchange
  // Comes after the check for an error code, so a failed attempt leaves the draft as it was. The
  // draft takes over the filtered content here; `drafted` keeps the full one, or days that weren't
  // chosen would be lost on the way back.
  Object.assign(draft, { ...wanted, status: 'APPLIED', applied: { ...exchange, drafted } })
  const { created } = exchange
  const isBeside = !team && !changes && !isInstead
  return {
    createdTrainSets: created,
    sameDayOthers: isBeside ? sessionsBeside(world, userId, created) : [],
  }
}

/**
 * A personal draft depends on its exchange being unchanged and, if it has day changes, on the
 * emptied days too. For a team, one created session that is past or touched is enough to rule out
 * undoing all of them.
 */
export function canUndo(world: World, { userId, teamId, changes, applied }: PlanDraft): boolean {
  if (!applied) return false
  if (!teamId)
    return (
      isUnchangedSince(world, userId, applied) &&
      (!changes || areEmptiedDaysUntouched(diaryOf(world, userId), applied))
    )
  const today = todayOf(world, userId)
  return applied.created.every((session) => session.date >= today && isUntouched(world, session))
}

/**
 * Spreading `drafted` brings back sessions, dates and changes as they were before the choices were
 * applied.
 */
const backToDraft = (draft: PlanDraft) =>
  Object.assign(draft, { ...draft.applied?.drafted, status: 'DRAFT', applied: undefined })

export function undoDraft(world: World, draft: PlanDraft) {
  const { userId, teamId, applied } = draft
  const team = teams(world).find(({ id }) => id === teamId)
  // `teamId` alone picks the route; the notices below also need the team itself, for which they
  // are sent one per created session.
  if (teamId) cancelForTeam(world, applied!.created)
  else undoReplacement(world, userId, applied!)
  if (team) for (const session of applied!.created) notifyOfWithdrawal(world, team, session, userId)
  backToDraft(draft)
}

/**
 * If the runner has restored all changed days one by one, what was applied becomes a draft again, unless one of its
 * sessions was done.
 */
export function reopenRestoredDraft(world: World, draft: PlanDraft) {
  const { userId, changes, applied } = draft
  // Drafts with neither day changes nor dates have no days to compare, so they stay applied.
  const dates = changes?.days.map(({ date }) => date) ?? draft.dates
  if (!dates || !applied) return
  const diary = diaryOf(world, userId)
  if (applied.created.some(({ id }) => trainSetWithId(diary, id)?.correspondingTrainResultId)) return
  const sessionsIn = (list: readonly TrainSet[]) => list.map(({ details }) => toPlanSession(details!))
  // Each day must have as many unfinished sessions as before, all of them among the earlier ones.
  // One extra session on a single day is enough to keep the draft applied.
  const isAsBefore = dates.every((date) => {
    const now = sessionsIn(unfinishedTrainSets(diary, date))
    const before = sessionsIn((applied.before ?? applied.replaced).filter((session) => session.date === date))
    return now.length === before.length && now.every((session) => before.includes(session))
  })
  if (isAsBefore) backToDraft(draft)
}
