import { ok, refuse, type Routes } from '../answers.ts'
import { describe } from '../segments/boards.ts'
import { teamNamed, whenLivesRead } from '../segments/caller.ts'
import { createSegment, findTogether } from '../segments/making.ts'
import { viewerOf } from '../segments/members.ts'
import { userOf } from '../sessions.ts'

/** New segments, by hand and by themselves */
const routes: Routes = (api) => {
  api.post('/segments', whenLivesRead, async (c) => {
    const [world, userId] = [c.get('world'), userOf(c)]
    const made = createSegment(world, userId, await c.req.json())
    return typeof made === 'string' ? refuse(c, made) : ok(c, describe(world, made, viewerOf(world, userId)))
  })
  // Who ran where is found whenever it is asked for.
  api.post('/segments/refresh', (c) => ok(c))
  api.post('/segments/discover-group-run', whenLivesRead, async (c) => {
    const { teamId, activityIds } = await c.req.json()
    const team = teamNamed(c, teamId)
    if (!team) return refuse(c, 'member-not-in-team')
    const ids = Array.isArray(activityIds) ? activityIds.filter(Number.isSafeInteger) : []
    return ok(c, findTogether(c.get('world'), team, ids))
  })
}

export default routes
