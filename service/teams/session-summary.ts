import { randomUUID } from 'node:crypto'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { invitationOf, signupDetails } from '../../src/sharing/signup/draft.ts'
import { worldPart, type World } from '../world.ts'
import { sessionAnswers } from './signup-answers.ts'
import { isWithdrawn } from './sessions.ts'
import type { Team } from './teams.ts'

/**
 * When and where a team's session takes place, and in which groups. Cards, links, reminders and notices look it up here
 * each time.
 */

const numbers = worldPart('session-group-numbers', () => [] as string[])
/** Cards know groups by number. A group keeps its number while others come and go. */
function numberOf(world: World, groupId: string): number {
  const known = numbers(world)
  if (!known.includes(groupId)) known.push(groupId)
  return known.indexOf(groupId) + 1
}

/** A session counts as over once it begins; without a starting time, when its day ends in China. */
const endOf = (startAt: string | null, date: string) =>
  Date.parse(startAt ?? `${shiftDateKey(date.slice(0, 10), 1)}T00:00:00+08:00`)

export function sessionSummary(world: World, session: TrainSet) {
  const { name, when, time, paceGroups } = invitationOf(session)
  const details = signupDetails(session)
  const variants = session.details?.teamPlanGroups?.variants ?? []
  return {
    name,
    /** 12月28日 周一 07:00 */
    when,
    time,
    told: details,
    groups: (paceGroups ?? []).map((group, place) => {
      const groupId = variants[place]!.id
      return { ...group, groupId, id: numberOf(world, groupId) }
    }),
    isWithdrawn: isWithdrawn(world, session),
    isOver: endOf(details.startAt, session.date) <= world.now().getTime(),
  }
}

// ---- Former members no longer count as coming ----

export const expectedMembers = ({ engagedUsers }: TrainSet, { members }: Team): number[] =>
  (engagedUsers ?? []).filter((userId) => members.has(userId))

/** Only current members' answers that agree with the list of participants, which may have changed since */
export function validAnswers(world: World, session: TrainSet, team: Team) {
  const expected = expectedMembers(session, team)
  return [...sessionAnswers(world, session)].flatMap(([userId, { response }]) => {
    const holds = team.members.has(userId) && expected.includes(userId) === (response === 'GOING')
    return holds ? [[userId, response] as const] : []
  })
}

// ---- A session's groups ----

/** Members stay in their groups; a new group gets the training of another one. */
export function changeSessionGroups(session: TrainSet, wanted: readonly { id?: string; name: string }[]) {
  const groups = session.details!.teamPlanGroups!
  const before = groups.variants ?? []
  const variants: typeof before = []
  for (const { id = randomUUID(), name } of wanted) {
    const like = before.find((one) => one.id === id) ?? variants.at(-1) ?? before[0]!
    variants.push({ id, name, details: { ...like.details, name } })
  }
  session.details = { ...session.details, teamPlanGroups: { ...groups, variants } }
}
