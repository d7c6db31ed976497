import type { GeneratedPlanRecord, PlanDraftDay } from '../../src/lib/api/generated-plans.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { managesTeam, teamsOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { canUndo, reopenRestoredDraft, sessionsWithRaces } from './applying-drafts.ts'
import { refreshChanges, type CalendarReplacement, type DayChange } from './calendar-days.ts'
import { newPlanId } from './saved-plans.ts'

/** Plans that the coach has drafted. No calendar contains them until they are applied. */

export interface DraftedSession {
  date: DateKey
  details: TrainSetDetails
  /** For a team's session in which some members shouldn't take part: those who do, and the reason */
  participants?: { userIds: number[]; reason: string }
}

/** What may still be changed of a single session before it is put into the calendar */
export interface AdjustableFields {
  reps?: { value: number; min: number; max: number }
  paceRange?: string
  recoveryMode?: string
}

export interface PlanDraft {
  id: number
  userId: number
  /** The team for whose calendar the draft is; missing if it is for the runner's own */
  teamId?: number
  status: 'DRAFT' | 'APPLIED' | 'REJECTED'
  /** In the order of their days */
  sessions: readonly DraftedSession[]
  /** All days that the draft plans, including those of rest. Applying it replaces what is still to do on them. */
  dates?: readonly DateKey[]
  /** The sessions are only added: applying the draft removes nothing from the calendar. */
  isWritten: boolean
  /** For a draft that changes sessions which are already planned */
  changes?: { reason: string; days: readonly DayChange[] }
  /** For a single session, which is added to its day unless the runner wants it to replace what is planned there */
  adjustable?: AdjustableFields
  /** What applying the draft has changed, and its content before the runner chose a part of it */
  applied?: CalendarReplacement & { drafted: Pick<PlanDraft, 'sessions' | 'dates' | 'changes'> }
}

const drafts = worldPart('plan-drafts', () => new Map<number, PlanDraft>())

const teamOfDraft = (world: World, userId: number, { teamId }: PlanDraft) =>
  teamsOf(world, userId).find(({ id }) => id === teamId)

/** Finds a draft of the runner's own or of one of their teams. */
export const planDraftOf = (world: World, userId: number, id: number): PlanDraft | undefined => {
  const draft = drafts(world).get(id)
  if (!draft) return undefined
  const isTheirs = draft.teamId ? teamOfDraft(world, userId, draft) : draft.userId === userId
  if (!isTheirs) return undefined
  reopenRestoredDraft(world, draft)
  return draft
}

/**
 * Is there a draft of new sessions from today on, for the runner's own calendar, that they have neither applied nor
 * rejected?
 */
export const hasOpenDraft = (world: World, ownerId: number, today: DateKey): boolean =>
  [...drafts(world).values()].some(
    ({ userId, teamId, status, changes, sessions }) =>
      userId === ownerId &&
      !teamId &&
      status === 'DRAFT' &&
      !changes &&
      sessions.some(({ date }) => date >= today),
  )

/** Only a team's managers decide on its drafts. */
export function canDecideDraft(world: World, userId: number, draft: PlanDraft): boolean {
  const team = teamOfDraft(world, userId, draft)
  return team ? managesTeam(team, userId) : draft.userId === userId
}

export function draftPlan(world: World, given: Omit<PlanDraft, 'id' | 'status'>): number {
  const id = newPlanId(world)
  drafts(world).set(id, { id, status: 'DRAFT', ...given })
  return id
}

function changesOf(world: World, { userId, status, changes }: PlanDraft) {
  const { reason, days } = changes!
  const diary = diaryOf(world, userId)
  const standing = status === 'DRAFT' ? refreshChanges(diary, days) : days
  const changed = standing.map(({ date, before, after }) => ({
    date,
    sessions: after,
    before: { sessions: before },
  }))
  return { dayChanges: { scope: 'PLAN', reason, days: changed } }
}

function scopeOf(world: World, viewerId: number, draft: PlanDraft) {
  const team = teamOfDraft(world, viewerId, draft)
  return team
    ? {
        scopeType: 'TEAM',
        teamId: team.id,
        teamName: team.name,
        canManage: canDecideDraft(world, viewerId, draft),
      }
    : { scopeType: 'PERSONAL' }
}

const asDrafted = ({ details, participants }: DraftedSession) =>
  participants
    ? { ...details, engagedUsers: participants.userIds, participantReason: participants.reason }
    : details

const daysFromTo = (first: DateKey, last: DateKey) => datesFrom(first, daysBetween(first, last) + 1)

export function recordOfDraft(world: World, viewerId: number, draft: PlanDraft): GeneratedPlanRecord {
  const { id, status, isWritten, changes, adjustable } = draft
  const mayUndo = canDecideDraft(world, viewerId, draft) && canUndo(world, draft)
  const common = { id, status, canUndo: mayUndo, ...scopeOf(world, viewerId, draft) }
  if (changes) return { ...common, planResultJson: changesOf(world, draft) }
  const sessions = status === 'DRAFT' ? sessionsWithRaces(world, draft) : draft.sessions
  const dates = draft.dates ?? daysFromTo(sessions[0]!.date, sessions.at(-1)!.date)
  const days = dates.flatMap((date): PlanDraftDay[] => {
    const own = sessions.filter((session) => session.date === date).map(asDrafted)
    // If sessions are only added, the days between them aren't days of rest.
    return own.length || !isWritten ? [{ date, isRestDay: !own.length, sessions: own }] : []
  })
  const planResultJson = {
    ...(isWritten && { source: 'SELF', transcribed: true }),
    ...(adjustable && {
      transcribed: false,
      adjustable: { date: sessions[0]!.date, ordinal: 0, ...adjustable },
    }),
    planStructured: { days },
  }
  return { ...common, planResultJson }
}
