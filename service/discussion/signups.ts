import type { TrainSet } from '../../src/lib/api/records.ts'
import type {
  SignupFields,
  SignupPaceGroup,
  SignupResponse,
  TeamSignup,
} from '../../src/lib/api/team-discussion.ts'
import { listIn, recordsIn, trimmedText } from '../../src/lib/checks.ts'
import { people } from '../people.ts'
import { tellOfDecline } from '../teams/session-notices.ts'
import { decline, join, sessionNamed, withdraw } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import type { World } from '../world.ts'

/** Who comes to what a team is asked to */

type Workout = Pick<SignupFields, 'activity' | 'format' | 'steps' | 'total' | 'teamTrainSetId'>

interface Answer {
  response: SignupResponse
  group: number | null
}

export interface Signup extends Workout {
  title: string
  /** Null while the session that it stands for has no time */
  startAt: string | null
  deadline: string | null
  place: string | null
  note: string | null
  groups: Pick<SignupPaceGroup, 'id' | 'name' | 'pace'>[]
  nextGroupId: number
  /** By person, in the order in which they answered */
  answers: Map<number, Answer & { wasExpected?: boolean }>
}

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
  const [title, place, note] = [fields.title, fields.placeName, fields.note].map(trimmedText)
  if (!title || title.length > LONGEST.title) return 'signup-title-invalid'
  if (place!.length > LONGEST.place) return 'signup-place-invalid'
  if (note!.length > LONGEST.note) return 'invalid-request'
  const now = world.now().getTime()
  const teamTrainSetId = typeof fields.teamTrainSetId === 'number' ? fields.teamTrainSetId : null
  const start = teamTrainSetId && !fields.startAt ? null : Date.parse(String(fields.startAt))
  const deadline = fields.deadlineAt ? Date.parse(String(fields.deadlineAt)) : null
  const isTimely =
    (start === null || start > now) &&
    (deadline === null || (deadline > now && deadline <= (start ?? deadline)))
  if (!isTimely) return 'signup-time-invalid'
  const groups = groupsIn(fields.paceGroups)
  if (!areGroups(groups, 0)) return 'signup-groups-invalid'
  return {
    title,
    startAt: start === null ? null : new Date(start).toISOString(),
    deadline: deadline === null ? null : new Date(deadline).toISOString(),
    place: place || null,
    note: note || null,
    activity: trimmedText(fields.activity) || null,
    format: trimmedText(fields.format) || null,
    steps: recordsIn(fields.steps).map(({ label, text }) => ({
      label: trimmedText(label) || null,
      text: trimmedText(text),
    })),
    total: trimmedText(fields.total) || null,
    teamTrainSetId,
    groups: groups.map(({ name, pace }, place) => ({ id: place + 1, name, pace })),
    nextGroupId: groups.length + 1,
    answers: new Map(),
  }
}

export function isClosed(world: World, { startAt, deadline }: Signup): boolean {
  const now = world.now().toISOString()
  return (startAt !== null && startAt <= now) || (deadline !== null && deadline <= now)
}

/** Null when it is done, else why not. No answer takes the last one back. */
export function respond(
  world: World,
  team: Team,
  signup: Signup,
  userId: number,
  { response, paceGroup }: Record<string, unknown>,
): string | null {
  if (isClosed(world, signup)) return 'signup-closed'
  const { answers, groups, teamTrainSetId } = signup
  if (response && response !== 'GOING' && response !== 'DECLINED') return 'invalid-request'
  const group = response === 'GOING' ? groups.find(({ id }) => id === paceGroup) : undefined
  if (response === 'GOING' && groups.length && !group) return 'signup-group-required'

  const session = sessionNamed(world, team, teamTrainSetId)
  const wasExpected = answers.get(userId)?.wasExpected ?? session?.engagedUsers?.includes(userId)
  const answer = response
    ? { response: response as SignupResponse, group: group?.id ?? null, wasExpected }
    : null
  const fault = session && tellSession(world, team, session, userId, answer, wasExpected)
  if (fault) return fault
  if (answer) answers.set(userId, answer)
  else answers.delete(userId)
  return null
}

// ---- The session that it may stand for: that one knows who comes ----

/** Its own groups were the sign-up's first ones. */
const variantsOf = ({ details }: TrainSet) => details?.teamPlanGroups?.variants ?? []

function tellSession(
  world: World,
  team: Team,
  session: TrainSet,
  userId: number,
  answer: Answer | null,
  wasExpected = false,
): string | null {
  if (answer?.response === 'DECLINED') {
    if (!decline(world, session, userId)) tellOfDecline(world, team, session, userId)
    return null
  }
  const hadDeclined = session.declinedUsers?.includes(userId)
  if (!answer && !hadDeclined) {
    if (!wasExpected) withdraw(session, userId)
    return null
  }
  const variant = variantsOf(session)[(answer?.group ?? 0) - 1]
  const fault = join(world, session, userId, variant?.id, { isInvited: true })
  return fault === 'user-already-participant' ? null : fault
}

function answersTo(session: TrainSet, { answers }: Signup): [number, Answer][] {
  const { engagedUsers, declinedUsers, details } = session
  const variants = variantsOf(session)
  const groupOf = (userId: number) =>
    variants.length
      ? variants.findIndex(({ id }) => id === details!.teamPlanGroups!.assignments[userId]) + 1 || null
      : (answers.get(userId)?.group ?? null)
  const going = new Map(
    engagedUsers?.map((userId) => [userId, { response: 'GOING' as const, group: groupOf(userId) }]),
  )
  const declined = new Set(declinedUsers)
  for (const [userId, { response }] of answers) if (response === 'DECLINED') declined.add(userId)
  return [
    ...going,
    ...[...declined].flatMap((userId): [number, Answer][] =>
      going.has(userId) ? [] : [[userId, { response: 'DECLINED', group: null }]],
    ),
  ]
}

export function changeGroups(world: World, team: Team, signup: Signup, wanted: unknown): string | null {
  const groups = groupsIn(listIn(wanted))
  if (!areGroups(groups, 2)) return 'signup-groups-invalid'
  const kept = new Set(groups.map(({ id }) => id))
  const isTaken = answersIn(world, signup, team).some(([, { group }]) => group !== null && !kept.has(group))
  if (isTaken) return 'signup-group-not-empty'
  const known = new Set(signup.groups.map(({ id }) => id))
  signup.groups = groups.map(({ id, name, pace }) => ({
    id: id && known.has(id) ? id : signup.nextGroupId++,
    name,
    pace,
  }))
  return null
}

// ---- As somebody sees it ----

/** Who has left the team comes no more. */
function answersIn(world: World, signup: Signup, team: Team): [number, Answer][] {
  const session = sessionNamed(world, team, signup.teamTrainSetId)
  const told = session ? answersTo(session, signup) : [...signup.answers]
  return told.filter(([userId]) => team.members.has(userId))
}

const groupsOf = ({ groups }: Signup, answers: readonly [number, Answer][]): SignupPaceGroup[] =>
  groups.map((group) => ({
    ...group,
    goingCount: answers.filter(([, answer]) => answer.group === group.id).length,
  }))

const going = (answers: readonly [number, Answer][]) =>
  answers.flatMap(([userId, { response }]) => (response === 'GOING' ? [userId] : []))
export const goingTo = (world: World, signup: Signup, team: Team) => going(answersIn(world, signup, team))

export function signupFor(world: World, team: Team, signup: Signup, viewerId: number): TeamSignup {
  const { groups: _groups, nextGroupId: _next, answers: said, ...told } = signup
  const answers = answersIn(world, signup, team)
  const comers = going(answers)
  const now = new Map(answers).get(viewerId)
  // Whoever was put on the list hasn't said anything yet.
  const own = now?.response === 'GOING' && said.get(viewerId)?.response !== 'GOING' ? null : now
  return {
    ...told,
    paceGroups: groupsOf(signup, answers),
    going: comers.slice(0, SHOWN).map((userId) => {
      const { nickname, avatarObject } = people(world).get(userId)!
      return { userId, displayName: team.nicknames.get(userId) ?? nickname, avatarObject }
    }),
    goingCount: comers.length,
    declinedCount: answers.length - comers.length,
    mine: own?.response ?? null,
    mineGroup: own?.group ?? null,
    closed: isClosed(world, signup),
  }
}

/** Names stay in the team. */
export const outlineOf = (world: World, team: Team, signup: Signup) => ({
  title: signup.title,
  startAt: signup.startAt,
  deadline: signup.deadline,
  place: signup.place,
  goingCount: goingTo(world, signup, team).length,
  paceGroups: groupsOf(signup, answersIn(world, signup, team)),
  closed: isClosed(world, signup),
  teamTrainSetId: signup.teamTrainSetId ?? null,
  teamTrainSetDate: sessionNamed(world, team, signup.teamTrainSetId)?.date,
})
