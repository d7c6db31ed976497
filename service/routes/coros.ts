import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { bindingsOf, letGo } from '../devices/bindings.ts'
import { sendingStatus, sendSessions } from '../devices/coros-sessions.ts'
import { sendWorkout } from '../devices/coros-workouts.ts'
import { readWatch } from '../devices/watch-runs.ts'
import { userOf } from '../sessions.ts'

const own = (c: ServiceContext) => bindingsOf(c.get('world'), userOf(c))

const routes: Routes = (api) => {
  api.get('/coros/session', (c) => ok(c, own(c).coros))
  api.delete('/coros/session', (c) => ok(c, letGo(own(c), 'coros')))

  const refusal = (c: ServiceContext) => {
    const { connected, needsReauth } = own(c).coros
    if (!connected) return 'coros-oauth-required'
    return needsReauth ? 'coros-oauth-expired' : null
  }
  api.post('/coros/sync', (c) => {
    const reason = refusal(c)
    return reason ? refuse(c, reason) : ok(c, readWatch(c.get('world'), userOf(c), 'coros', 14))
  })

  api.get('/coros/plan-import', (c) => {
    const { from = '', to = '' } = c.req.query()
    const reason = refusal(c)
    return reason ? refuse(c, reason) : ok(c, sendingStatus(c.get('world'), userOf(c), from, to))
  })
  api.post('/coros/plan-import', async (c) => {
    const wanted = await c.req.json()
    const reason = refusal(c) ?? sendSessions(c.get('world'), userOf(c), wanted)
    if (reason) return refuse(c, reason)
    return ok(c, sendingStatus(c.get('world'), userOf(c), wanted.from, wanted.to))
  })

  api.post('/coros/scheduled-workouts', async (c) => {
    const { draftToken } = await c.req.json()
    const sent = refusal(c) ?? sendWorkout(c.get('world'), userOf(c), String(draftToken))
    return typeof sent === 'string' ? refuse(c, sent) : ok(c, sent)
  })
}

export default routes
