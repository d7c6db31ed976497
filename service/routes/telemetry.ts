import { fail, ok, type Routes } from '../responses.ts'
import { publicRoute } from '../sign-in-sessions.ts'
import { areEvents, telemetry } from '../telemetry.ts'

/**
 * Usage measurements. For tests:
 *   GET  /api/sample/telemetry?name=view_entered   what arrived, oldest first; all events if `name` is missing
 *   POST /api/sample/telemetry                     changes the configuration: {enabled: false} or {sampleRate: 0.25}
 */
const routes: Routes = (api) => {
  api.get('/events/config', publicRoute, (c) => ok(c, telemetry(c.get('world')).config))

  api.post('/events/batch', publicRoute, async (c) => {
    const { events } = await c.req.json()
    if (!areEvents(events)) return fail(c, 400, 'invalid-request')
    for (const event of events) telemetry(c.get('world')).events.set(event.clientEventId, event)
    return ok(c)
  })

  api.get('/sample/telemetry', (c) => {
    const wanted = c.req.query('name')
    const events = [...telemetry(c.get('world')).events.values()]
    return ok(
      c,
      events.filter(({ name }) => !wanted || name === wanted),
    )
  })
  api.post('/sample/telemetry', async (c) =>
    ok(c, Object.assign(telemetry(c.get('world')).config, await c.req.json())),
  )
}

export default routes
