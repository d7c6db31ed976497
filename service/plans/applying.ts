/*
 * Applies a draft to the calendar and reverses that later. Applying first fits the drafted changes
 * to the calendar as it is now, then narrows them to the days and wishes that the runner chose,
 * and then takes one of three ways: a team's sessions, changes to whole days, or added sessions.
 * What came of it is kept in the draft's `applied`, together with the content from before it was
 * narrowed. Undoing reads both from there, so `applied` must stay on the draft until its sessions
 * are out of the calendar.
 */
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { amountNotInName, sessionFacts } from '../../src/training/session/facts.ts'
import { todayOf } from '../people.ts'
import { notifyOfWithdrawal } from '../teams/session-notices.ts'
import { teams } from '../teams/teams.ts'
import { cancelForTeam, isUntouched, planForTeam, type Participants } from '../teams/sessions.ts'
import { diaryOf, type Diary } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import {
  changeDays,
  changesAnything,
  isUnchangedSince,
  refreshChanges,
  replaceableSessions,
  undoReplacement,
  unfinishedTrainSets,
  updatePlansFromCalendar,
  type CalendarReplacement,
} from './day-changes.ts'
import type { DraftedSession, PlanDraft } from './draft.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { withOverride, type Override } from './adjustable.ts'

/** Puts drafts into the calendar, and takes them out again. */

/** What the runner chose before the draft was applied */
interface Choices extends Participants {
  /** Only these days are applied. */
  dates?: readonly DateKey[]
  /**
   * Counts only for an adjustable draft, where anything but true leaves the other sessions in
   * place.
   */
  replaceExisting?: boolean
  /**
   * The first override is used, for all sessions of the draft.
   */
  sessionOverrides?: readonly Override[]
}

function addSessions(
  world: World,
  userId: number,
  sessions: readonly DraftedSession[],
  isInstead: boolean,
): CalendarReplacement {
  const diary = diaryOf(world, userId)
  // Collected before the new sessions are planned, so that these can't be among the ones to
  // remove.
  const replaced = isInstead ? replaceableSessions(diary, sessions) : []
  removeTrainSets(diary, replaced)
  const created = sessions.map((session) => planSession(diary, session)!)
  updatePlansFromCalendar(world, userId, { source: 'CHAT' })
  return { created, replaced }
}

/** Other sessions on the same days, which the runner may want to remove */
const sessionsBeside = (diary: Diary, created: readonly TrainSet[]) =>
  replaceableSessions(diary, created)
    .filter((session) => !created.includes(session))
    .map(({ id, date, details }) => {
      const facts = sessionFacts(details)
      // `wantedOf` has dropped the days before today, so nothing beside the new sessions is past.
      return {
        trainSetId: id,
        date,
        weekday: weekdayName(date),
        name: facts.title,
        amount: amountNotInName(facts.title ?? '', facts),
        past: false,
      }
    })

type Content = Pick<PlanDraft, 'sessions' | 'changes'>

/** Leaves out past days and days that the runner didn't choose, and adjusts the sessions as they wish. */
function wantedOf({ sessions, changes }: Content, today: DateKey, choices: Choices): Content {
  const { dates, sessionOverrides: [override] = [] } = choices
  // Without `dates` each day from today on is wanted, but an empty list selects none.
  const isWanted = ({ date }: { date: DateKey }) => date >= today && (dates?.includes(date) ?? true)
  return {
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
  const drafted: Content = { sessions: draft.sessions, changes: draft.changes }
  const diary = diaryOf(world, userId)
  const days = draft.changes && refreshChanges(diary, draft.changes.days)
  // Every drafted day already is as the draft wants it, or can no longer be changed that way, such
  // as when the session to be moved was removed.
  if (days && !days.some(changesAnything)) return 'plan-day-changes-stale'
  const standing = { ...drafted, changes: draft.changes && { ...draft.changes, days: days! } }
  const wanted = wantedOf(standing, todayOf(world, userId), choices)
  const { sessions, changes } = wanted
  // Here the draft still had an effect, but all its days are over or weren't chosen.
  if (!sessions.length && !changes?.days.length) return 'generated-plan-outdated'

  // An adjustable draft replaces sessions only on request. Of the others, a written one is added
  // beside them and any other takes their place.
  const isInstead = adjustable ? choices.replaceExisting === true : !isWritten
  const team = teams(world).find(({ id }) => id === teamId)
  // A team goes before changes, and changes before sessions: a draft with changes doesn't add its
  // `sessions`.
  const exchange = team
    ? planForTeam(world, team, sessions, choices)
    : changes
      ? changeDays(world, userId, changes.days, { source: 'CHAT', reason: changes.reason })
      : addSessions(world, userId, sessions, isInstead)
  // An error code leaves the draft as it was, so it can be applied again.
  if (typeof exchange === 'string') return exchange
  // The draft now holds only what was applied. With three drafted days of which one was chosen,
  // `sessions` has that day's, and `drafted` still has all three.
  Object.assign(draft, { ...wanted, status: 'APPLIED', applied: { ...exchange, drafted } })
  const { created } = exchange
  const isBeside = !team && !changes && !isInstead
  return {
    createdTrainSets: created,
    sameDayOthers: isBeside ? sessionsBeside(diary, created) : [],
  }
}

/**
 * One session of a team that is over or was touched is enough to rule out undoing all of them.
 */
export function canUndo(world: World, { userId, teamId, applied }: PlanDraft): boolean {
  if (!applied) return false
  if (!teamId) return isUnchangedSince(world, userId, applied)
  const today = todayOf(world, userId)
  return applied.created.every((session) => session.date >= today && isUntouched(world, session))
}

/**
 * `drafted` is spread before `applied` is cleared, so the days that weren't chosen are in the
 * draft again, too.
 */
const backToDraft = (draft: PlanDraft) =>
  Object.assign(draft, { ...draft.applied?.drafted, status: 'DRAFT', applied: undefined })

/**
 * Needs a draft that was applied, and leaves it to the caller to ask `canUndo` first.
 */
export function undoDraft(world: World, draft: PlanDraft) {
  const { userId, teamId, applied } = draft
  const team = teams(world).find(({ id }) => id === teamId)
  if (teamId) cancelForTeam(world, applied!.created)
  else undoReplacement(world, userId, applied!)
  // If the team is no longer found, its sessions are still cancelled, but nobody is notified.
  if (team) for (const session of applied!.created) notifyOfWithdrawal(world, team, session, userId)
  backToDraft(draft)
}

/** If the runner has restored all changed days one by one, the changes become a draft again. */
export function reopenRestoredDraft(world: World, draft: PlanDraft) {
  const { userId, changes, applied } = draft
  if (!changes || !applied) return
  const diary = diaryOf(world, userId)
  const sessionsIn = (list: readonly TrainSet[]) => list.map(({ details }) => toPlanSession(details!))
  // `changes` has only the applied days by now. Sessions are compared as objects, in any order.
  // The lengths must match as well: if a day had a run and strength and now has only the run, each
  // session is found in `before`, yet the day isn't restored.
  const isAsBefore = changes.days.every(({ date }) => {
    const now = sessionsIn(unfinishedTrainSets(diary, date))
    const before = sessionsIn((applied.before ?? applied.replaced).filter((session) => session.date === date))
    return now.length === before.length && now.every((session) => before.includes(session))
  })
  if (isAsBefore) backToDraft(draft)
}
