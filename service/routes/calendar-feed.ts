import { randomBytes } from 'node:crypto'
import { fail, ok, type Routes } from '../answers.ts'
import { calendarFeeds, feedWithToken } from '../training/calendar-feed.ts'
import { open, userOf } from '../sessions.ts'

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
    const feed = feedWithToken(c.get('world'), c.req.param('file').slice(0, -'.ics'.length))
    if (!feed) return fail(c, 404, 'not-found')
    return c.body(feed, 200, { 'Content-Type': 'text/calendar; charset=utf-8' })
  })
}

export default routes
