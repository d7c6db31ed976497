import type { GeneratedPlanRecord, PlanDraftDay } from '../../src/lib/api/generated-plans.ts'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { amountBeside, sessionFacts } from '../../src/training/session/facts.ts'
import { weekdayName } from '../../src/training/format.ts'
import { looksAfter, teams, teamsOf } from '../teams.ts'
import { planForTeam, type Participants } from '../teams/sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { removeTrainSets } from '../training/pairing.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'
import { changeDays, followCalendar, openSessionsOn, type DayChange } from './day-changes.ts'
import { newPlanId } from './library.ts'
import { adjusted } from './single.ts'

/** Plans that the coach has drafted. The runner's calendar knows nothing of them until they are applied. */

export interface DraftedSession {
  date: DateKey
  details: TrainSetDetails
  /** Of a team's: for whom it is, where that isn't everybody, and why */
  participants?: { userIds: number[]; reason: string }
}

/** What may still be changed of a single session before it is put into the calendar */
export interface Adjustable {
  reps?: { value: number; min: number; max: number }
  paceRange?: string
  recoveryMode?: string
}

export interface PlanDraft {
  id: number
  userId: number
  /** For whose calendar it is, where that isn't the runner's own */
  teamId?: number
  status: 'DRAFT' | 'APPLIED' | 'REJECTED'
  /** In the order of their days */
  sessions: readonly DraftedSession[]
  /** The runner's own words: it takes nothing else out of the calendar. */
  isWritten: boolean
  /** It changes days that are planned already. */
  changes?: { reason: string; days: readonly DayChange[] }
  /** A session by itself, which stands beside what is planned unless the runner wants it to replace that */
  adjustable?: Adjustable
}

const drafts = worldPart('plan-drafts', () => new Map<number, PlanDraft>())

const teamOfDraft = (world: World, userId: number, { teamId }: PlanDraft) =>
  teamsOf(world, userId).find(({ id }) => id === teamId)

/** The runner's own, and those of their teams */
export const planDraftOf = (world: World, userId: number, id: number): PlanDraft | undefined => {
  const draft = drafts(world).get(id)
  if (!draft) return undefined
  const isTheirs = draft.teamId ? teamOfDraft(world, userId, draft) : draft.userId === userId
  return isTheirs ? draft : undefined
}

/** A team's is for whoever looks after it. */
export function mayDecide(world: World, userId: number, draft: PlanDraft): boolean {
  const team = teamOfDraft(world, userId, draft)
  return team ? looksAfter(team, userId) : draft.userId === userId
}

export function draftPlan(world: World, given: Omit<PlanDraft, 'id' | 'status'>): number {
  const id = newPlanId(world)
  drafts(world).set(id, { id, status: 'DRAFT', ...given })
  return id
}

function changesOf({ reason, days }: NonNullable<PlanDraft['changes']>) {
  const changed = days.map(({ date, before, after }) => ({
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
        canManage: mayDecide(world, viewerId, draft),
      }
    : { scopeType: 'PERSONAL' }
}

const asDrafted = ({ details, participants }: DraftedSession) =>
  participants
    ? { ...details, engagedUsers: participants.userIds, participantReason: participants.reason }
    : details

export function recordOfDraft(world: World, viewerId: number, draft: PlanDraft): GeneratedPlanRecord {
  const { id, status, sessions, isWritten, changes, adjustable } = draft
  const common = { id, status, ...scopeOf(world, viewerId, draft) }
  if (changes) return { ...common, planResultJson: changesOf(changes) }
  const days: PlanDraftDay[] = []
  for (let date = sessions[0]!.date; date <= sessions.at(-1)!.date; date = shiftDateKey(date, 1)) {
    const own = sessions.filter((session) => session.date === date).map(asDrafted)
    days.push({ date, isRestDay: !own.length, sessions: own })
  }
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

/** Sessions that stand on the same days; the runner may want them gone. */
const othersBeside = (others: readonly TrainSet[]) =>
  others.map(({ id, date, details }) => {
    const facts = sessionFacts(details)
    return {
      trainSetId: id,
      date,
      weekday: weekdayName(date),
      name: facts.title,
      amount: amountBeside(facts.title ?? '', facts),
      past: false,
    }
  })

/** What the runner chose before it was applied */
interface Choices extends Participants {
  /** Of changed days, those that are wanted */
  dates?: readonly DateKey[]
  replaceExisting?: boolean
  sessionOverrides?: readonly { reps?: number; paceRange?: string; recoveryMode?: string }[]
}

function applyForTeam(world: World, draft: PlanDraft, choices: Participants) {
  const team = teams(world).find(({ id }) => id === draft.teamId)!
  const createdTrainSets = planForTeam(world, team, draft.sessions, choices)
  if (typeof createdTrainSets === 'string') return createdTrainSets
  draft.status = 'APPLIED'
  return { sameDayOthers: [], createdTrainSets }
}

/** What it left in the calendar, or why it stays a draft */
export function applyDraft(world: World, draft: PlanDraft, choices: Choices = {}) {
  if (draft.teamId) return applyForTeam(world, draft, choices)
  const { userId, sessions, isWritten, changes, adjustable } = draft
  draft.status = 'APPLIED'
  if (changes) {
    const wanted = changes.days.filter(({ date }) => choices.dates?.includes(date) ?? true)
    changeDays(world, userId, wanted, { source: 'CHAT', reason: changes.reason })
    draft.changes = { ...changes, days: wanted }
    return { sameDayOthers: [] }
  }
  const diary = diaryOf(world, userId)
  const days = [...new Set(sessions.map(({ date }) => date))]
  const others = days.flatMap((day) => openSessionsOn(diary, day))
  const adds = adjustable ? !choices.replaceExisting : isWritten
  if (!adds)
    removeTrainSets(
      diary,
      others.map(({ id }) => id),
    )
  const [override] = choices.sessionOverrides ?? []
  draft.sessions = override
    ? sessions.map(({ date, details }) => ({ date, details: adjusted(details, override) }))
    : sessions
  const createdTrainSets = draft.sessions.map((session) => planSession(diary, session))
  followCalendar(world, userId, { source: 'CHAT' })
  return { sameDayOthers: adds ? othersBeside(others) : [], createdTrainSets }
}
