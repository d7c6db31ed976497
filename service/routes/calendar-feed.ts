import { randomBytes } from 'node:crypto'
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { fail, ok, type Routes } from '../answers.ts'
import { glanceAt } from '../figures/glance.ts'
import { heldToday } from '../figures/plan.ts'
import { calendarFeeds, feedOf, ownerOfFeed } from '../training/calendar-feed.ts'
import { open, userOf } from '../sessions.ts'
import { teamSessionsOf } from '../teams/sessions.ts'

/** The address under which the runner's phone reads the plan; whoever knows it may. */
const routes: Routes = (api) => {
  const path = '/schedule/calendar-feed'
  api.get(path, (c) => ok(c, { token: calendarFeeds(c.get('world')).get(userOf(c)) ?? null }))
  api.post(path, (c) => {
    const token = randomBytes(24).toString('base64url')
    calendarFeeds(c.get('world')).set(userOf(c), token)
    return ok(c, { token })
  })
  api.delete(path, (c) => {
    calendarFeeds(c.get('world')).delete(userOf(c))
    return ok(c)
  })

  api.get('/calendar/:file{.+\\.ics}', open, (c) => {
    const world = c.get('world')
    const owner = ownerOfFeed(world, c.req.param('file').slice(0, -'.ics'.length))
    if (!owner) return fail(c, 404, 'not-found')
    const withTeams = teamSessionsOf(world, owner, '0000-01-01', '9999-12-31')
    const feed = feedOf(
      world,
      owner,
      withTeams.map((session) => resolveMemberVariant(session, owner)),
      heldToday(glanceAt(world, owner)),
    )
    return c.body(feed, 200, { 'Content-Type': 'text/calendar; charset=utf-8' })
  })
}

export default routes
