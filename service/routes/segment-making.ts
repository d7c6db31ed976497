import { ok, refuse, type Routes } from '../responses.ts'
import { segmentRecordFor } from '../segments/boards.ts'
import { afterPreparing, requestedTeam } from '../segments/segment-access.ts'
import { createSegment, findSharedStretches } from '../segments/making.ts'
import { viewerOf } from '../segments/members.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** New segments: those that runners create, and those that are found on group runs */
const routes: Routes = (api) => {
  api.post('/segments', afterPreparing, async (c) => {
    const [world, userId] = [c.get('world'), userIdOf(c)]
    const made = createSegment(world, userId, await c.req.json())
    return typeof made === 'string'
      ? refuse(c, made)
      : ok(c, segmentRecordFor(world, made, viewerOf(world, userId)))
  })
  // There is nothing to refresh, because efforts are always calculated from the current activities.
  api.post('/segments/refresh', (c) => ok(c))
  api.post('/segments/discover-group-run', afterPreparing, async (c) => {
    const { teamId, activityIds } = await c.req.json()
    const team = requestedTeam(c, teamId)
    if (!team) return refuse(c, 'member-not-in-team')
    const ids = Array.isArray(activityIds) ? activityIds.filter(Number.isSafeInteger) : []
    return ok(c, findSharedStretches(c.get('world'), team, ids))
  })
}

export default routes
