import { listOrEmpty, recordsIn, trimmedText } from '../../src/lib/checks.ts'
import type { SignupPaceGroup, SignupResponse, TeamSignup } from '../../src/lib/api/team-discussion.ts'
import { people } from '../people.ts'
import {
  changeSessionGroups,
  expectedMembers,
  sessionSummary,
  validAnswers,
} from '../teams/session-summary.ts'
import { notifyOfDecline, notifyOfSession, sessionSnapshot } from '../teams/session-notices.ts'
import { declineTeamSession, joinTeamSession, removeSessionAnswer, sessionWithId } from '../teams/sessions.ts'
import { managesTeam, type Team } from '../teams/teams.ts'
import type { World } from '../world.ts'

/** Sign-ups in a team's discussion, and who comes */

/** A sign-up that somebody typed, not for one of the team's sessions */
interface TypedSignup {
  title: string
  startAt: string
  deadline: string | null
  place: string | null
  note: string | null
  groups: Pick<SignupPaceGroup, 'id' | 'name' | 'pace'>[]
  nextGroupId: number
  /** By person, in the order in which they answered; a changed answer keeps its position. */
  answers: Map<number, { response: SignupResponse; group: number | null }>
}
/** A sign-up for one of the team's sessions, from which everything else is read */
interface SessionSignup {
  teamTrainSetId: number
}
export type Signup = TypedSignup | SessionSignup
const isOfSession = (signup: Signup): signup is SessionSignup => 'teamTrainSetId' in signup
export const isSignupForSession = (signup: Signup | null, sessionId: unknown) =>
  signup !== null && isOfSession(signup) && signup.teamTrainSetId === sessionId

const LONGEST = { title: 40, place: 60, note: 120, groupName: 12, pace: 16 }
const MAX_GROUPS = 6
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

/** Either no groups, if `least` is 0, or two to six with different names */
const areGroups = (groups: readonly Group[], least: number) =>
  (groups.length === 0 ? least === 0 : groups.length >= 2) &&
  groups.length <= MAX_GROUPS &&
  new Set(groups.map(({ name }) => name)).size === groups.length &&
  groups.every(
    ({ name, pace }) => name && name.length <= LONGEST.groupName && (pace ?? '').length <= LONGEST.pace,
  )

/** The new sign-up, or what is wrong with it */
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
    groups: groups.map(({ name, pace }, index) => ({ id: index + 1, name, pace })),
    nextGroupId: groups.length + 1,
    answers: new Map(),
  }
}

// ---- The present state ----

interface SignupState {
  told: Pick<TeamSignup, 'title' | 'startAt' | 'deadline' | 'place' | 'note' | 'teamTrainSetId'>
  groups: readonly Pick<SignupPaceGroup, 'id' | 'name' | 'pace'>[]
  groupOf: (userId: number) => number | null
  /** Without former members of the team */
  answers: readonly (readonly [userId: number, response: SignupResponse])[]
  /** The members who are expected. For a team's session, some of them may not have answered. */
  expected: readonly number[]
  isOver: boolean
  isWithdrawn: boolean
}

function typedState(world: World, { members }: Team, signup: TypedSignup): SignupState {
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

function sessionState(world: World, team: Team, { teamTrainSetId }: SessionSignup): SignupState {
  const session = sessionWithId(world, teamTrainSetId)
  const { told, groups, isOver, isWithdrawn } = sessionSummary(world, session)
  const { assignments = {} } = session.details?.teamPlanGroups ?? {}
  return {
    told: { ...told, deadline: null, teamTrainSetId },
    groups: groups.map(({ id, name, pace }) => ({ id, name, pace })),
    groupOf: (userId) => groups.find(({ groupId }) => groupId === assignments[userId])?.id ?? null,
    answers: validAnswers(world, session, team),
    expected: expectedMembers(session, team),
    isOver,
    isWithdrawn,
  }
}

/** What a sign-up says at this moment, and who comes */
export const signupState = (world: World, team: Team, signup: Signup): SignupState =>
  isOfSession(signup) ? sessionState(world, team, signup) : typedState(world, team, signup)

const coming = (answers: SignupState['answers']) =>
  answers.flatMap(([userId, response]) => (response === 'GOING' ? [userId] : []))

// ---- Answering ----

/** Stores an answer; an empty one withdraws the last. Returns null, or the reason why it can't be stored. */
export function answerSignup(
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
  if (isOfSession(signup)) return answerSession(world, team, signup, userId, answer, group)
  if (answer) signup.answers.set(userId, { response: answer, group })
  else signup.answers.delete(userId)
  return null
}

function answerSession(
  world: World,
  team: Team,
  { teamTrainSetId }: SessionSignup,
  userId: number,
  answer: SignupResponse | null,
  group: number | null,
): string | null {
  const session = sessionWithId(world, teamTrainSetId)
  if (!answer) removeSessionAnswer(world, session, userId)
  if (answer === 'DECLINED' && !declineTeamSession(world, session, userId))
    notifyOfDecline(world, team, session, userId)
  if (answer !== 'GOING') return null
  // A card shows no groups if the session has more than six, or two of the same name. People then stay in theirs.
  const groupId =
    sessionSummary(world, session).groups.find(({ id }) => id === group)?.groupId ??
    session.details?.teamPlanGroups?.assignments[userId]
  const fault = joinTeamSession(world, session, userId, groupId, { isInvited: true })
  return fault === 'user-already-participant' ? null : fault
}

// ---- A sign-up's groups ----

/** If the sign-up belongs to a session, this changes the session's own groups, and only a captain or admin may do so. */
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
  const groups = groupsIn(listOrEmpty(wanted))
  // A session's card shows no groups if there are none or they don't fit on it. In both cases, none can be set here.
  const isWhole = !isOfSession(signup) || known.length > 0
  if (!isWhole || !areGroups(groups, 2)) return 'signup-groups-invalid'
  const kept = new Set(groups.map(({ id }) => id))
  if (known.some(({ id }) => !kept.has(id) && expected.some((comer) => groupOf(comer) === id)))
    return 'signup-group-not-empty'
  if (isOfSession(signup)) {
    const session = sessionWithId(world, signup.teamTrainSetId)
    const before = sessionSnapshot(world, session)
    const { groups: own } = sessionSummary(world, session)
    changeSessionGroups(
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

// ---- For one viewer ----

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

/** What people outside the team may see, without anybody's name. Null if the session was cancelled. */
export function publicSignupOf(world: World, team: Team, signup: Signup) {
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
