/*
 * Gives a runner a random token for their plan and serves the plan as an iCalendar file under that
 * token. The signed-in routes read, replace and delete the token. The public route finds the owner
 * through it, adds their team sessions and builds the feed anew for each request.
 */
import { randomBytes } from 'node:crypto'
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { fail, ok, type Routes } from '../responses.ts'
import { glanceAt } from '../figures/glance.ts'
import { ruledOutToday } from '../figures/plan.ts'
import { calendarFeedTokens, feedOf, ownerOfFeed } from '../training/calendar-feed.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { teamSessionsOf } from '../teams/sessions.ts'

/** The address under which calendar apps read the runner's plan. Anybody who knows it can read the plan. */
const routes: Routes = (api) => {
  const path = '/schedule/calendar-feed'
  api.get(path, (c) => ok(c, { token: calendarFeedTokens(c.get('world')).get(userIdOf(c)) ?? null }))
  api.post(path, (c) => {
    const token = randomBytes(24).toString('base64url')
    // One token is kept per runner, so making another replaces the last.
    calendarFeedTokens(c.get('world')).set(userIdOf(c), token)
    return ok(c, { token })
  })
  api.delete(path, (c) => {
    calendarFeedTokens(c.get('world')).delete(userIdOf(c))
    return ok(c)
  })

  api.get('/calendar/:file{.+\\.ics}', publicRoute, (c) => {
    const world = c.get('world')
    // 'abc.ics' yields 'abc'. Calendar apps have no session here, so the token alone tells whose
    // plan is wanted.
    const owner = ownerOfFeed(world, c.req.param('file').slice(0, -'.ics'.length))
    if (!owner) return fail(c, 404, 'not-found')
    const withTeams = teamSessionsOf(world, owner, '0000-01-01', '9999-12-31')
    const feed = feedOf(
      world,
      owner,
      withTeams.map((session) => resolveMemberVariant(session, owner)),
      ruledOutToday(glanceAt(world, owner)),
    )
    return c.body(feed, 200, { 'Content-Type': 'text/calendar; charset=utf-8' })
  })
}

export default routes
