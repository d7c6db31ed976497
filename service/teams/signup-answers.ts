import type { TrainSet } from '../../src/lib/api/records.ts'
import type { SignupResponse } from '../../src/lib/api/team-discussion.ts'
import { sampleId } from '../people.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { worldPart, type World } from '../world.ts'

/**
 * What members have answered to a team's session. The session's own list says who is expected, and managers can change
 * it.
 */

/** Somebody's place on that list: the id of their group, or null without one; undefined if they aren't on the list */
type Place = string | null | undefined

const placeOf = ({ engagedUsers, details }: TrainSet, userId: number): Place =>
  engagedUsers?.includes(userId) ? (details?.teamPlanGroups?.assignments[userId] ?? null) : undefined

interface Answer {
  response: SignupResponse
  /** The place that a manager gave them, whatever they answered */
  place: Place
}
/** By person, in the order of their latest answers */
type Answers = Map<number, Answer>

const written = () =>
  new Map<number, Answers>(
    TEAM_SESSIONS.map(({ id, said }) => [
      id,
      new Map(said.map(([person, response]) => [sampleId[person], { response, place: null }])),
    ]),
  )
const store = worldPart('session-answers', written)

export function sessionAnswers(world: World, { id }: Pick<TrainSet, 'id'>): Answers {
  const all = store(world)
  if (!all.has(id)) all.set(id, new Map())
  return all.get(id)!
}

/** Call it before the list changes. */
export function saveAnswer(world: World, session: TrainSet, userId: number, response: SignupResponse) {
  const answers = sessionAnswers(world, session)
  const known = answers.get(userId)
  const place = known ? known.place : placeOf(session, userId)
  answers.delete(userId)
  answers.set(userId, { response, place })
}

/** If a manager puts somebody on the list, or takes them off it, their earlier answer no longer counts. */
export function updateAnswers(world: World, before: TrainSet, now: TrainSet) {
  const answers = sessionAnswers(world, now)
  for (const [userId, answer] of answers) {
    const [was, is] = [placeOf(before, userId), placeOf(now, userId)]
    if (was === is) continue
    if (was === undefined || is === undefined) answers.delete(userId)
    else answer.place = is
  }
}
