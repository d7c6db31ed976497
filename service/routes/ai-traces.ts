/*
 * Lets reviewers list traced conversations and open a trace or a run's artifacts. Every route asks
 * `isAllowed` itself, so a new one must do so, too.
 */
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { artifactsOf, mayReview, traceWithId, tracedConversations } from '../coach/talk/traces.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** How the coach came to his answers; only for his operators. */
const routes: Routes = (api) => {
  const traces = '/internal/ai-traces'
  const isAllowed = (c: ServiceContext) => mayReview(userIdOf(c))

  // Answered for others as well, with `allowed` false.
  api.get(`${traces}/capability`, (c) => ok(c, { allowed: isAllowed(c) }))

  api.get(traces, (c) => {
    if (!isAllowed(c)) return refuse(c, 'forbidden', 403)
    const { page = '1', size = '50', ...wanted } = c.req.query()
    const all = tracedConversations(c.get('world'), wanted)
    // Pages count from 1: page 2 of size 50 starts at index 50, and page 0 is read as page 1.
    // `total` counts the matches on all pages.
    const from = (Math.max(1, Number(page)) - 1) * Number(size)
    return ok(c, { items: all.slice(from, from + Number(size)), total: all.length })
  })

  api.get(`${traces}/:id`, (c) => {
    if (!isAllowed(c)) return refuse(c, 'forbidden', 403)
    const trace = traceWithId(c.get('world'), c.req.param('id'))
    return trace ? ok(c, trace) : refuse(c, 'trace-not-found', 404)
  })

  api.get('/internal/ai-harness/runs/:id/artifacts', (c) =>
    isAllowed(c) ? ok(c, artifactsOf(c.get('world'), c.req.param('id'))) : fail(c, 403, 'forbidden'),
  )
}

export default routes
