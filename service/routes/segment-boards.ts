/*
 * Lets a runner join or leave a segment, see its leaderboard and their own attempts, and fetch the
 * track of one attempt. The handlers take the world from the context and the caller from the
 * session, leave the calculations to the segments modules and wrap the result with ok or refuse.
 * They assert that requestedSegment finds a segment, so they depend on requireSegment having run
 * before them.
 */
import type { BoardPeriod, SegmentAttempt } from '../../src/lib/api/segments.ts'
import { knownValueOrNull } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { boardOf, countedEffortsOf } from '../segments/boards.ts'
import {
  SEGMENT_PATH,
  requestedTeam,
  requestedSegment,
  requireSegment,
  requestedAttempt,
} from '../segments/segment-access.ts'
import { defaultCourse } from '../segments/efforts.ts'
import { joinSegment, leaveSegment, viewerOf } from '../segments/members.ts'
import { attemptTrack } from '../segments/tracks.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** Leaderboards, and who takes part in them */
const routes: Routes = (api) => {
  // Has to stay above the routes, because middleware and handlers run in the order in which they
  // are registered.
  api.use(`${SEGMENT_PATH}/*`, requireSegment)

  api.post(`${SEGMENT_PATH}/join`, async (c) => {
    const { representedTeamId } = await c.req.json()
    const team = requestedTeam(c, representedTeamId)
    // Only null is refused. An undefined team passes, and the runner then joins with null as the
    // represented team.
    if (team === null) return refuse(c, 'member-not-in-team')
    joinSegment(c.get('world'), requestedSegment(c)!, userIdOf(c), team?.id ?? null)
    return ok(c)
  })
  api.delete(`${SEGMENT_PATH}/join`, (c) => {
    leaveSegment(c.get('world'), requestedSegment(c)!, userIdOf(c))
    return ok(c)
  })
  api.get(`${SEGMENT_PATH}/leaderboard`, (c) => {
    const team = requestedTeam(c)
    if (team === null) return refuse(c, 'member-not-in-team')
    const viewer = viewerOf(c.get('world'), userIdOf(c), team)
    const { period, distance, direction } = c.req.query()
    // Odd query values fall back instead of being refused: an unknown period becomes ALL, any
    // direction but BACKWARD becomes FORWARD, and a distance that is missing, zero or not a number
    // becomes null. So "5000" gives 5000, while "abc" gives NaN and then null.
    return ok(
      c,
      boardOf(c.get('world'), requestedSegment(c)!, viewer, {
        period: knownValueOrNull<BoardPeriod>(['WEEK', 'MONTH', 'YEAR'], period) ?? 'ALL',
        distance: Number(distance) || null,
        direction: direction === 'BACKWARD' ? 'BACKWARD' : 'FORWARD',
      }),
    )
  })
  api.get(`${SEGMENT_PATH}/my-attempts`, (c) => {
    const segment = requestedSegment(c)!
    // Covers the default course only, whereas the leaderboard takes a distance and a direction
    // from the query.
    const attempts = countedEffortsOf(c.get('world'), userIdOf(c), defaultCourse(segment))
    return ok(
      c,
      attempts.map(({ run, startedAt, millis, reps }): SegmentAttempt => ({
        trainResultId: run?.activity.item.trainResult.id ?? null,
        startedAt: new Date(startedAt).toISOString(),
        elapsedMillis: millis,
        repMillis: segment.kind === 'HILL' ? [...reps] : null,
      })),
    )
  })

  api.get(`${SEGMENT_PATH}/attempts/:trainResultId{[0-9]+}/track`, (c) => {
    const attempt = requestedAttempt(c)
    return attempt
      ? ok(c, attemptTrack(requestedSegment(c)!, attempt))
      : refuse(c, 'segment-attempt-not-found')
  })
}

export default routes
