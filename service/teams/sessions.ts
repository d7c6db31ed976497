import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import type { CalendarReplacement } from '../plans/calendar-days.ts'
import { isRecord, listOrEmpty } from '../../src/lib/checks.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { saveAnswer, sessionAnswers, updateAnswers } from './signup-answers.ts'
import { teamsOf, type Team } from './teams.ts'
import { sampleSessions } from './sample-sessions.ts'

/** The sessions that teams plan, and who takes part in them */

const planned = worldPart('team-sessions', (world) => {
  const all = sampleSessions(world)
  /** Members who are invited to a session with groups, and haven't chosen a group yet */
  const invited = new Map<number, Set<number>>()
  /** Members who were coming until the session was split into groups, or until their group was removed */
  const displaced = new Map<number, Set<number>>()
  /** Cancelled sessions, which messages still show */
  const withdrawn: TrainSet[] = []
  return { all, invited, displaced, withdrawn, nextId: all.length + 1 }
})

/** Former members no longer count as coming. */
export const sessionsOfTeam = (
  world: World,
  { id: teamId, members }: Team,
  from: DateKey,
  to: DateKey,
): TrainSet[] =>
  planned(world)
    .all.filter((one) => one.teamId === teamId && one.date >= from && one.date <= to)
    .map((one) => ({ ...one, engagedUsers: one.engagedUsers?.filter((id) => members.has(id)) }))

export const isWithdrawn = (world: World, session: TrainSet) => planned(world).withdrawn.includes(session)
/** The session as it is now, or as it was when it was cancelled */
export function sessionWithId(world: World, id: number): TrainSet {
  const { all, withdrawn } = planned(world)
  return [...all, ...withdrawn].find((one) => one.id === id)!
}

/** Undefined if the session doesn't exist or was cancelled, or if the person doesn't belong to its team */
export function ownTeamSession(world: World, userId: number, id: number) {
  const session = planned(world).all.find((one) => one.id === id)
  const team = session && teamsOf(world, userId).find((one) => one.id === session.teamId)
  return team && { team, session }
}

/** Former members lose the coming sessions of the team, but keep the past ones. */
function standsFor(world: World, userId: number, today = todayOf(world, userId)) {
  const ownTeams = new Set(teamsOf(world, userId).map(({ id }) => id))
  return ({ teamId, date }: TrainSet) => date < today || ownTeams.has(teamId!)
}

/** Calendars also show coming sessions that the person declined, or for which they still have to choose a group. */
export const sessionsInCalendar = (
  world: World,
  userId: number,
  { from, to, today }: { from: DateKey; to: DateKey; today: DateKey },
): TrainSet[] => {
  const { all, invited } = planned(world)
  const stands = standsFor(world, userId, today)
  return all.filter((session) => {
    const { id, date, engagedUsers, declinedUsers } = session
    if (date < from || date > to || !stands(session)) return false
    if (date < today) return engagedUsers?.includes(userId)
    const concerns = [engagedUsers, declinedUsers].some((list) => list?.includes(userId))
    return concerns || invited.get(id)?.has(userId)
  })
}

export const teamSessionsOf = (world: World, userId: number, from: DateKey, to: DateKey): TrainSet[] => {
  const stands = standsFor(world, userId)
  return planned(world).all.filter(
    (session) =>
      session.date >= from && session.date <= to && session.engagedUsers?.includes(userId) && stands(session),
  )
}

export const takesPartIn = (world: World, userId: number, trainSetId: unknown): boolean =>
  planned(world).all.some(({ id, engagedUsers }) => id === trainSetId && engagedUsers?.includes(userId))

export interface Participants {
  defaultEngagedUsers?: readonly number[]
  /** Sessions whose participants differ from the default. `ordinal` counts the sessions of a day from 0. */
  participantOverrides?: readonly { date: DateKey; ordinal: number; engagedUsers: readonly number[] }[]
}

/** Plans sessions for exactly the members who were chosen, or returns an error code. */
export function planForTeam(
  world: World,
  { id: teamId, members }: Team,
  sessions: readonly { date: DateKey; details: TrainSetDetails }[],
  { defaultEngagedUsers = [], participantOverrides = [] }: Participants,
): CalendarReplacement | string {
  const participantsOf = (date: DateKey, place: number) => {
    const ordinal = sessions.slice(0, place).filter((earlier) => earlier.date === date).length
    const own = participantOverrides.find((one) => one.date === date && one.ordinal === ordinal)
    return [...(own?.engagedUsers ?? defaultEngagedUsers)]
  }
  const chosen = sessions.map(({ date }, place) => participantsOf(date, place))
  if (!chosen.every((userIds) => userIds.length)) return 'generated-plan-participants-required'
  if (!chosen.flat().every((userId) => members.has(userId))) return 'participant-not-in-team'
  const store = planned(world)
  const created = sessions.map(({ date, details }, place): TrainSet => ({
    id: store.nextId++,
    teamId,
    date,
    details,
    engagedUsers: chosen[place],
    declinedUsers: [],
  }))
  store.all.push(...created)
  return { created, replaced: [] }
}

const hasRun = (world: World, { id }: TrainSet, userId: number): boolean =>
  diaryOf(world, userId).activities.some(({ item }) => item.trainResult.correspondingTeamTrainSetId === id)
/**
 * A session that was run can't be deleted or moved to another day, or its runs would no longer match it. Those who ran
 * it may have declined it since.
 */
export const hasBeenRun = (world: World, session: TrainSet): boolean =>
  [...session.engagedUsers!, ...session.declinedUsers!].some((userId) => hasRun(world, session, userId))
/** Nobody has edited, cancelled or run it since it was planned. */
export const isUntouched = (world: World, session: TrainSet): boolean =>
  planned(world).all.includes(session) && !hasBeenRun(world, session)

export function cancelForTeam(world: World, sessions: readonly TrainSet[]) {
  const store = planned(world)
  store.all = store.all.filter((session) => !sessions.includes(session))
  store.withdrawn.push(...sessions)
}

// ---- Who comes ----

const without = (users: readonly number[] | null | undefined, userId: number) =>
  (users ?? []).filter((id) => id !== userId)

function assigned(
  session: TrainSet,
  userId: number,
  groupId: string | null,
): TrainSetDetails | null | undefined {
  const groups = session.details?.teamPlanGroups
  if (!groups) return session.details
  const { [userId]: _, ...others } = groups.assignments
  const assignments = groupId ? { ...others, [userId]: groupId } : others
  return { ...session.details, teamPlanGroups: { ...groups, assignments } }
}

/** Those who lost their place because the groups changed, and haven't answered since */
export const displacedMembers = (world: World, { id }: TrainSet): number[] => {
  const { invited, displaced } = planned(world)
  return [...(displaced.get(id) ?? [])].filter((userId) => invited.get(id)?.has(userId))
}

const wasInvited = (world: World, { id, engagedUsers, declinedUsers }: TrainSet, userId: number | null) =>
  userId !== null &&
  (engagedUsers?.includes(userId) ||
    declinedUsers?.includes(userId) ||
    planned(world).invited.get(id)?.has(userId))
/** If a session isn't open to the whole team, those who were invited may still join, even after declining. */
export const mayJoin = (world: World, session: TrainSet, userId: number | null): boolean =>
  session.details?.openToTeamJoin !== false || Boolean(wasInvited(world, session, userId))

function enlist(world: World, session: TrainSet, userId: number, groupId: string | null) {
  Object.assign(session, {
    engagedUsers: [...without(session.engagedUsers, userId), userId],
    declinedUsers: without(session.declinedUsers, userId),
    details: assigned(session, userId, groupId),
  })
  planned(world).invited.get(session.id)?.delete(userId)
}

interface Joining {
  /** Invited by a card or a link */
  isInvited?: boolean
  /** A manager puts the member on the list, without the member's own answer. */
  isPut?: boolean
}
/** Returns an error code, or null */
export function joinTeamSession(
  world: World,
  session: TrainSet,
  userId: number,
  groupId?: unknown,
  { isInvited = false, isPut = false }: Joining = {},
): string | null {
  const variants = session.details?.teamPlanGroups?.variants
  const group = variants?.find(({ id }) => id === groupId)
  if (variants && !group) return 'team-plan-group-required'
  const isIn = session.engagedUsers?.includes(userId)
  if (variants && isIn && hasRun(world, session, userId)) return 'team-plan-group-already-matched'
  if (!isInvited && !isPut && !mayJoin(world, session, userId)) return 'team-plan-not-open'
  const before = { ...session }
  if (!isPut) saveAnswer(world, session, userId, 'GOING')
  if (isIn && !variants) return 'user-already-participant'
  enlist(world, session, userId, group?.id ?? null)
  if (isPut) updateAnswers(world, before, session)
  return null
}

export function declineTeamSession(world: World, session: TrainSet, userId: number): string | null {
  const { invited } = planned(world)
  saveAnswer(world, session, userId, 'DECLINED')
  if (!session.engagedUsers?.includes(userId) && !invited.get(session.id)?.has(userId))
    return 'user-not-participant'
  Object.assign(session, {
    engagedUsers: without(session.engagedUsers, userId),
    declinedUsers: [...without(session.declinedUsers, userId), userId],
    details: assigned(session, userId, null),
  })
  invited.get(session.id)?.delete(userId)
  return null
}

/** As if the member had never answered: they get back the place that a manager gave them, if it still exists. */
export function removeSessionAnswer(world: World, session: TrainSet, userId: number) {
  const answers = sessionAnswers(world, session)
  if (!answers.has(userId)) return
  const { place } = answers.get(userId)!
  answers.delete(userId)
  const variants = session.details?.teamPlanGroups?.variants
  if (place !== undefined && (!variants || variants.some(({ id }) => id === place)))
    return enlist(world, session, userId, place)
  Object.assign(session, {
    engagedUsers: without(session.engagedUsers, userId),
    declinedUsers: without(session.declinedUsers, userId),
    details: assigned(session, userId, null),
  })
  if (variants) planned(world).invited.get(session.id)?.add(userId)
}

// ---- Creating and editing ----

const LONGEST_GROUP_NAME = 30
const MAX_GROUPS = 26

interface SessionInput {
  date: DateKey
  details: TrainSetDetails
  engagedUsers?: number[]
}

function parseSession({ members }: Team, body: unknown): SessionInput | string {
  if (!isRecord(body) || !isDateKey(body.date) || !isRecord(body.details)) return 'invalid-request'
  const details = body.details as TrainSetDetails
  const { variants = [], assignments = {} } = details.teamPlanGroups ?? {}
  const areNamed = variants.every(({ name }) => name?.trim() && [...name].length <= LONGEST_GROUP_NAME)
  if (details.teamPlanGroups && (variants.length < 2 || variants.length > MAX_GROUPS || !areNamed))
    return 'invalid-plan-groups'
  const isKnown = (groupId: string) => variants.some(({ id }) => id === groupId)
  if (!Object.values(assignments).every(isKnown)) return 'invalid-plan-group-assignment'
  const inGroups = Object.keys(assignments).map(Number)
  const chosen = Array.isArray(body.engagedUsers) ? listOrEmpty(body.engagedUsers).map(Number) : undefined
  const engagedUsers = details.teamPlanGroups ? inGroups : chosen
  return { date: body.date, details, engagedUsers: engagedUsers?.filter((id) => members.has(id)) }
}

/**
 * If the groups are new, all members are invited to choose one, except those who are in one or have declined. After that,
 * only those who have lost their group are invited again.
 */
function inviteToGroups(world: World, { members }: Team, session: TrainSet, before?: TrainSet) {
  const { invited } = planned(world)
  const hasAnswered = [...(session.engagedUsers ?? []), ...(session.declinedUsers ?? [])]
  const concerned = before?.details?.teamPlanGroups
    ? [...(invited.get(session.id) ?? []), ...(before.engagedUsers ?? [])]
    : [...members.keys()]
  const open = session.details?.teamPlanGroups ? concerned : []
  invited.set(session.id, new Set(open.filter((id) => !hasAnswered.includes(id))))
}

/**
 * For sessions with groups: members who lost their place because their group was removed, or because the groups are
 * new. Those whom a manager took out of a group don't count.
 */
function displacedBy(before: TrainSet, now: TrainSet): number[] {
  const { variants = [] } = now.details?.teamPlanGroups ?? {}
  const { assignments = {} } = before.details?.teamPlanGroups ?? {}
  return (before.engagedUsers ?? []).filter(
    (userId) => !now.engagedUsers?.includes(userId) && !variants.some(({ id }) => id === assignments[userId]),
  )
}

export function createTeamSession(world: World, team: Team, body: unknown): TrainSet | string {
  const input = parseSession(team, body)
  if (typeof input === 'string') return input
  const store = planned(world)
  const session: TrainSet = {
    id: store.nextId++,
    teamId: team.id,
    createdAt: world.now().toISOString(),
    ...input,
    engagedUsers: input.engagedUsers ?? [],
    declinedUsers: [],
  }
  store.all.push(session)
  inviteToGroups(world, team, session)
  return session
}

/**
 * In a session without groups, the participants stay if `body` has no `engagedUsers`. Former members stay in any case:
 * managers don't see them on the list, but past sessions remain in their calendars.
 */
export function editTeamSession(
  world: World,
  team: Team,
  session: TrainSet,
  body: unknown,
): TrainSet | string {
  const input = parseSession(team, body)
  if (typeof input === 'string') return input
  if (input.date !== session.date.slice(0, 10) && hasBeenRun(world, session)) return 'team-plan-already-run'
  const before = session.engagedUsers ?? []
  const former = before.filter((id) => !team.members.has(id))
  const engagedUsers = input.engagedUsers ? [...former, ...input.engagedUsers] : before
  const changed: TrainSet = {
    ...session,
    ...input,
    engagedUsers,
    declinedUsers: session.declinedUsers?.filter((id) => !engagedUsers.includes(id)),
  }
  const { all, displaced } = planned(world)
  all.splice(all.indexOf(session), 1, changed)
  displaced.set(changed.id, new Set([...displacedMembers(world, session), ...displacedBy(session, changed)]))
  inviteToGroups(world, team, changed, session)
  updateAnswers(world, session, changed)
  return changed
}
