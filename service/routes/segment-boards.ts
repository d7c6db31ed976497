import type { BoardPeriod, SegmentAttempt } from '../../src/lib/api/segments.ts'
import { oneOf } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes } from '../answers.ts'
import { boardOf } from '../segments/boards.ts'
import { ofSegment, teamNamed, segmentNamed, knownSegment, attemptNamed } from '../segments/caller.ts'
import { effortsOf, usualCourse } from '../segments/efforts.ts'
import { join, leave, viewerOf } from '../segments/members.ts'
import { heldBy } from '../segments/reviews.ts'
import { attemptTrack } from '../segments/tracks.ts'
import { userOf } from '../sessions.ts'

/** Who was faster */
const routes: Routes = (api) => {
  api.use(`${ofSegment}/*`, knownSegment)

  api.post(`${ofSegment}/join`, async (c) => {
    const { representedTeamId } = await c.req.json()
    const team = teamNamed(c, representedTeamId)
    if (team === null) return refuse(c, 'member-not-in-team')
    join(c.get('world'), segmentNamed(c)!, userOf(c), team?.id ?? null)
    return ok(c)
  })
  api.delete(`${ofSegment}/join`, (c) => {
    leave(c.get('world'), segmentNamed(c)!, userOf(c))
    return ok(c)
  })
  api.get(`${ofSegment}/leaderboard`, (c) => {
    const team = teamNamed(c)
    if (team === null) return refuse(c, 'member-not-in-team')
    const viewer = viewerOf(c.get('world'), userOf(c), team)
    const { period, distance, direction } = c.req.query()
    return ok(
      c,
      boardOf(c.get('world'), segmentNamed(c)!, viewer, {
        period: oneOf<BoardPeriod>(['WEEK', 'MONTH', 'YEAR'], period) ?? 'ALL',
        distance: Number(distance) || null,
        direction: direction === 'BACKWARD' ? 'BACKWARD' : 'FORWARD',
      }),
    )
  })
  api.get(`${ofSegment}/my-attempts`, (c) => {
    const segment = segmentNamed(c)!
    const attempts = effortsOf(c.get('world'), userOf(c), usualCourse(segment))
    return ok(
      c,
      attempts
        .filter((effort) => !heldBy(c.get('world'), usualCourse(segment), effort, () => 0))
        .map(({ run, startedAt, millis, reps }): SegmentAttempt => ({
          trainResultId: run?.activity.item.trainResult.id ?? null,
          startedAt: new Date(startedAt).toISOString(),
          elapsedMillis: millis,
          repMillis: segment.kind === 'HILL' ? [...reps] : null,
        })),
    )
  })

  api.get(`${ofSegment}/attempts/:trainResultId{[0-9]+}/track`, (c) => {
    const attempt = attemptNamed(c)
    return attempt ? ok(c, attemptTrack(segmentNamed(c)!, attempt)) : refuse(c, 'segment-attempt-not-found')
  })
}

export default routes
