import type { TrainSet } from '../../src/lib/api/records.ts'
import type { SignupResponse } from '../../src/lib/api/team-discussion.ts'
import { sampleId } from '../people.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { worldPart, type World } from '../world.ts'

/** What members say themselves about a team's session. Whom it expects stands on its list, which its captain writes. */

/** On that list: in a group, or in none; undefined for who isn't on it */
type Place = string | null | undefined

const placeOf = ({ engagedUsers, details }: TrainSet, userId: number): Place =>
  engagedUsers?.includes(userId) ? (details?.teamPlanGroups?.assignments[userId] ?? null) : undefined

interface Answer {
  response: SignupResponse
  /** Where the captain has them, whatever they say */
  place: Place
}
/** By person, in the order in which they answered */
type Answers = Map<number, Answer>

const written = () =>
  new Map<number, Answers>(
    TEAM_SESSIONS.map(({ id, said }) => [
      id,
      new Map(said.map(([person, response]) => [sampleId[person], { response, place: null }])),
    ]),
  )
const book = worldPart('session-answers', written)

export function answersTo(world: World, { id }: Pick<TrainSet, 'id'>): Answers {
  const all = book(world)
  if (!all.has(id)) all.set(id, new Map())
  return all.get(id)!
}

/** Call it before the list follows the answer. */
export function say(world: World, session: TrainSet, userId: number, response: SignupResponse) {
  const answers = answersTo(world, session)
  const known = answers.get(userId)
  const place = known ? known.place : placeOf(session, userId)
  answers.delete(userId)
  answers.set(userId, { response, place })
}

/** Whom the captain puts on the list, or takes off it, hasn't answered that. */
export function followCaptain(world: World, before: TrainSet, now: TrainSet) {
  const answers = answersTo(world, now)
  for (const [userId, answer] of answers) {
    const [was, is] = [placeOf(before, userId), placeOf(now, userId)]
    if (was === is) continue
    if (was === undefined || is === undefined) answers.delete(userId)
    else answer.place = is
  }
}
