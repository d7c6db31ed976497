import { listIn, recordsIn, trimmedText } from '../../src/lib/checks.ts'
import type { SignupPaceGroup, SignupResponse, TeamSignup } from '../../src/lib/api/team-discussion.ts'
import { people } from '../people.ts'
import { expectedAt, regroup, sessionSummary, validAnswers } from '../teams/session-summary.ts'
import { notifyOfDecline, notifyOfSession, sessionSnapshot } from '../teams/session-notices.ts'
import { declineTeamSession, joinTeamSession, sessionWithId, undoAnswer } from '../teams/sessions.ts'
import { managesTeam, type Team } from '../teams/teams.ts'
import type { World } from '../world.ts'

/** Who comes to what a team is asked to */

/** As somebody has typed it */
interface TypedSignup {
  title: string
  startAt: string
  deadline: string | null
  place: string | null
  note: string | null
  groups: Pick<SignupPaceGroup, 'id' | 'name' | 'pace'>[]
  nextGroupId: number
  /** By person, in the order in which they answered */
  answers: Map<number, { response: SignupResponse; group: number | null }>
}
/** All else is read from the session. */
interface SessionSignup {
  teamTrainSetId: number
}
export type Signup = TypedSignup | SessionSignup
const isOfSession = (signup: Signup): signup is SessionSignup => 'teamTrainSetId' in signup
export const asksTo = (signup: Signup | null, sessionId: unknown) =>
  signup !== null && isOfSession(signup) && signup.teamTrainSetId === sessionId

const LONGEST = { title: 40, place: 60, note: 120, groupName: 12, pace: 16 }
const MOST_GROUPS = 6
const SHOWN = 6

interface Group {
  id?: number
  name: string
  pace: string | null
}

const groupsIn = (value: unknown): Group[] =>
  recordsIn(value).map(({ id, name, pace }) => ({
    ...(typeof id === 'number' && { id }),
    name: trimmedText(name),
    pace: trimmedText(pace) || null,
  }))

/** None, or two and more that can be told apart */
const areGroups = (groups: readonly Group[], least: number) =>
  (groups.length === 0 ? least === 0 : groups.length >= 2) &&
  groups.length <= MOST_GROUPS &&
  new Set(groups.map(({ name }) => name)).size === groups.length &&
  groups.every(
    ({ name, pace }) => name && name.length <= LONGEST.groupName && (pace ?? '').length <= LONGEST.pace,
  )

/** Or why it can't be held */
export function newSignup(world: World, fields: Record<string, unknown>): Signup | string {
  if (typeof fields.teamTrainSetId === 'number') return { teamTrainSetId: fields.teamTrainSetId }
  const [title, place, note] = [fields.title, fields.placeName, fields.note].map(trimmedText)
  if (!title || title.length > LONGEST.title) return 'signup-title-invalid'
  if (place!.length > LONGEST.place) return 'signup-place-invalid'
  if (note!.length > LONGEST.note) return 'invalid-request'
  const now = world.now().getTime()
  const start = Date.parse(String(fields.startAt))
  const deadline = fields.deadlineAt ? Date.parse(String(fields.deadlineAt)) : null
  const isTimely = start > now && (deadline === null || (deadline > now && deadline <= start))
  if (!isTimely) return 'signup-time-invalid'
  const groups = groupsIn(fields.paceGroups)
  if (!areGroups(groups, 0)) return 'signup-groups-invalid'
  return {
    title,
    startAt: new Date(start).toISOString(),
    deadline: deadline === null ? null : new Date(deadline).toISOString(),
    place: place || null,
    note: note || null,
    groups: groups.map(({ name, pace }, place) => ({ id: place + 1, name, pace })),
    nextGroupId: groups.length + 1,
    answers: new Map(),
  }
}

// ---- As it stands ----

interface SignupState {
  told: Pick<TeamSignup, 'title' | 'startAt' | 'deadline' | 'place' | 'note' | 'teamTrainSetId'>
  groups: readonly Pick<SignupPaceGroup, 'id' | 'name' | 'pace'>[]
  groupOf: (userId: number) => number | null
  /** Who has left the team comes no more. */
  answers: readonly (readonly [userId: number, response: SignupResponse])[]
  /** Everybody it counts on, whether they have said so or not */
  expected: readonly number[]
  isOver: boolean
  isWithdrawn: boolean
}

function typedStanding(world: World, { members }: Team, signup: TypedSignup): SignupState {
  const { groups, nextGroupId: _, answers: all, ...told } = signup
  const answers = [...all].flatMap(([userId, { response }]) =>
    members.has(userId) ? [[userId, response] as const] : [],
  )
  const now = world.now().toISOString()
  return {
    told,
    groups,
    groupOf: (userId) => all.get(userId)?.group ?? null,
    answers,
    expected: coming(answers),
    isOver: told.startAt <= now || (told.deadline !== null && told.deadline <= now),
    isWithdrawn: false,
  }
}

function sessionStanding(world: World, team: Team, { teamTrainSetId }: SessionSignup): SignupState {
  const session = sessionWithId(world, teamTrainSetId)
  const { told, groups, isOver, isWithdrawn } = sessionSummary(world, session)
  const { assignments = {} } = session.details?.teamPlanGroups ?? {}
  return {
    told: { ...told, deadline: null, teamTrainSetId },
    groups: groups.map(({ id, name, pace }) => ({ id, name, pace })),
    groupOf: (userId) => groups.find(({ groupId }) => groupId === assignments[userId])?.id ?? null,
    answers: validAnswers(world, session, team),
    expected: expectedAt(session, team),
    isOver,
    isWithdrawn,
  }
}

/** What it asks people to at this moment, and who comes */
export const signupState = (world: World, team: Team, signup: Signup): SignupState =>
  isOfSession(signup) ? sessionStanding(world, team, signup) : typedStanding(world, team, signup)

const coming = (answers: SignupState['answers']) =>
  answers.flatMap(([userId, response]) => (response === 'GOING' ? [userId] : []))

// ---- Answering ----

/** Null when it is done, else why not. No answer takes the last one back. */
export function respond(
  world: World,
  team: Team,
  signup: Signup,
  userId: number,
  { response, paceGroup }: Record<string, unknown>,
): string | null {
  const { isOver, isWithdrawn, groups, groupOf } = signupState(world, team, signup)
  if (isWithdrawn) return 'signup-withdrawn'
  if (isOver) return 'signup-closed'
  if (response && response !== 'GOING' && response !== 'DECLINED') return 'invalid-request'
  const chosen = paceGroup ?? (isOfSession(signup) ? groupOf(userId) : null)
  const group = groups.find(({ id }) => id === chosen)?.id ?? null
  if (response === 'GOING' && groups.length && !group) return 'signup-group-required'
  const answer = (response as SignupResponse | null) || null
  if (isOfSession(signup)) return tellSession(world, team, signup, userId, answer, group)
  if (answer) signup.answers.set(userId, { response: answer, group })
  else signup.answers.delete(userId)
  return null
}

function tellSession(
  world: World,
  team: Team,
  { teamTrainSetId }: SessionSignup,
  userId: number,
  answer: SignupResponse | null,
  group: number | null,
): string | null {
  const session = sessionWithId(world, teamTrainSetId)
  if (!answer) undoAnswer(world, session, userId)
  if (answer === 'DECLINED' && !declineTeamSession(world, session, userId))
    notifyOfDecline(world, team, session, userId)
  if (answer !== 'GOING') return null
  // A card shows no more than six groups; whoever stands in another one stays there.
  const groupId =
    sessionSummary(world, session).groups.find(({ id }) => id === group)?.groupId ??
    session.details?.teamPlanGroups?.assignments[userId]
  const fault = joinTeamSession(world, session, userId, groupId, { isInvited: true })
  return fault === 'user-already-participant' ? null : fault
}

// ---- Its groups ----

/** A session's are its own, and its captain's. */
export function changeGroups(
  world: World,
  team: Team,
  signup: Signup,
  userId: number,
  wanted: unknown,
): string | null {
  if (isOfSession(signup) && !managesTeam(team, userId)) return 'permission-denied'
  const { expected, groupOf, groups: known, isWithdrawn } = signupState(world, team, signup)
  if (isWithdrawn) return 'signup-withdrawn'
  const groups = groupsIn(listIn(wanted))
  // A session may have more than a card can show.
  const isWhole = !isOfSession(signup) || known.length > 0
  if (!isWhole || !areGroups(groups, 2)) return 'signup-groups-invalid'
  const kept = new Set(groups.map(({ id }) => id))
  if (known.some(({ id }) => !kept.has(id) && expected.some((comer) => groupOf(comer) === id)))
    return 'signup-group-not-empty'
  if (isOfSession(signup)) {
    const session = sessionWithId(world, signup.teamTrainSetId)
    const before = sessionSnapshot(world, session)
    const { groups: own } = sessionSummary(world, session)
    regroup(
      session,
      groups.map(({ id, name }) => ({ id: own.find((one) => one.id === id)?.groupId, name })),
    )
    notifyOfSession(world, team, session, userId, before)
    return null
  }
  signup.groups = groups.map(({ id, name, pace }) => ({
    id: known.some((one) => one.id === id) ? id! : signup.nextGroupId++,
    name,
    pace,
  }))
  return null
}

// ---- As somebody sees it ----

const groupsOf = ({ groups, groupOf, answers, expected }: SignupState): SignupPaceGroup[] => {
  const countIn = (users: readonly number[], id: number) =>
    users.filter((userId) => groupOf(userId) === id).length
  return groups.map((group) => ({
    ...group,
    goingCount: countIn(coming(answers), group.id),
    expectedCount: countIn(expected, group.id),
  }))
}

export function signupFor(world: World, team: Team, signup: Signup, viewerId: number): TeamSignup {
  const now = signupState(world, team, signup)
  const comers = coming(now.answers)
  return {
    ...now.told,
    paceGroups: groupsOf(now),
    going: comers.slice(0, SHOWN).map((userId) => {
      const { nickname, avatarObject } = people(world).get(userId)!
      return { userId, displayName: team.nicknames.get(userId) ?? nickname, avatarObject }
    }),
    goingCount: comers.length,
    declinedCount: now.answers.length - comers.length,
    mine: new Map(now.answers).get(viewerId) ?? null,
    mineGroup: now.groupOf(viewerId),
    closed: now.isOver || now.isWithdrawn,
    cancelled: now.isWithdrawn,
  }
}

/** Names stay in the team. Null where there is nothing to come to any more. */
export function outlineOf(world: World, team: Team, signup: Signup) {
  const now = signupState(world, team, signup)
  const { title, startAt, deadline, place, teamTrainSetId = null } = now.told
  return now.isWithdrawn
    ? null
    : {
        title,
        startAt,
        deadline,
        place,
        goingCount: coming(now.answers).length,
        paceGroups: groupsOf(now),
        closed: now.isOver,
        teamTrainSetId,
        teamTrainSetDate: teamTrainSetId && sessionWithId(world, teamTrainSetId).date,
      }
}
