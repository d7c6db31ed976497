/*
 * Keeps a map in the world from a session and a member to the details of what that member ran
 * instead. It starts with the changes written into the sample team sessions, and later saves go
 * into the same map.
 */
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { sampleId, type SampleName } from '../people.ts'
import { sessionDetails } from '../runs/planned.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { worldPart, type World } from '../world.ts'

/** What individual members ran instead of their team's session */

/** One threshold is enough, because the changed sample sessions are run by feel. */
const USUAL_THRESHOLD = 300

const keyOf = (sessionId: number, userId: number) => `${sessionId} ${userId}`
const changes = worldPart('changed-team-sessions', () => {
  const written = TEAM_SESSIONS.flatMap(({ id, changed }) =>
    Object.entries(changed).map(
      ([person, session]) =>
        [keyOf(id, sampleId[person as SampleName]), sessionDetails(session, USUAL_THRESHOLD, 0)] as const,
    ),
  )
  return new Map<string, TrainSetDetails>(written)
})

export const memberVersionOf = (world: World, sessionId: number, userId: number): TrainSetDetails | null =>
  changes(world).get(keyOf(sessionId, userId)) ?? null

/**
 * Replaces an earlier version without asking. That a member can change a session only once is up
 * to the caller, which has to look at memberVersionOf first.
 */
export function saveMemberVersion(world: World, sessionId: number, userId: number, details: TrainSetDetails) {
  changes(world).set(keyOf(sessionId, userId), details)
}
