/*
 * Connects the runner's plan with their COROS account: it shows and removes the binding, fetches
 * runs from the watch, and sends sessions or single workouts to it. Routes that exchange data
 * first ask refusal whether the binding can be used. Both plan-import routes build their sessions
 * with toSend, so the status covers the same selection as the sending.
 */
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { bindingsOf, unbind } from '../devices/bindings.ts'
import { sendSessions, upcomingSessions, watchSyncStatus } from '../devices/coros-sessions.ts'
import { sendWorkout } from '../devices/coros-workouts.ts'
import { syncWatch } from '../devices/watch-runs.ts'
import { todayOf } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { teamSessionsOf } from '../teams/sessions.ts'

const own = (c: ServiceContext) => bindingsOf(c.get('world'), userIdOf(c))

/** The runner's coming sessions: their own, and the team sessions in which they take part, in their group's version */
function toSend(c: ServiceContext, from: string, to: string) {
  const [world, userId] = [c.get('world'), userIdOf(c)]
  const today = todayOf(world, userId)
  // Team sessions start at the later of the two dates: with from on 1 May and today on 10 May,
  // they start on 10 May.
  const withTeams = teamSessionsOf(world, userId, from > today ? from : today, to)
  // Sorting is stable, so on the same date the runner's own sessions stay ahead of the team's.
  return [
    ...upcomingSessions(world, userId, from, to),
    ...withTeams.map((session) => resolveMemberVariant(session, userId)),
  ].sort((a, b) => a.date.localeCompare(b.date))
}

const routes: Routes = (api) => {
  api.get('/coros/session', (c) => ok(c, own(c).coros))
  api.delete('/coros/session', (c) => ok(c, unbind(own(c), 'coros')))

  const refusal = (c: ServiceContext) => {
    // A missing connection is reported before an expired one, because the runner has to connect
    // before signing in anew makes sense.
    const { connected, needsReauth } = own(c).coros
    if (!connected) return 'coros-oauth-required'
    return needsReauth ? 'coros-oauth-expired' : null
  }
  api.post('/coros/sync', (c) => {
    const reason = refusal(c)
    return reason ? refuse(c, reason) : ok(c, syncWatch(c.get('world'), userIdOf(c), 'coros', 14))
  })

  api.get('/coros/plan-import', (c) => {
    const { from = '', to = '' } = c.req.query()
    const reason = refusal(c)
    return reason
      ? refuse(c, reason)
      : ok(c, watchSyncStatus(c.get('world'), userIdOf(c), toSend(c, from, to)))
  })
  api.post('/coros/plan-import', async (c) => {
    const { from, to, trainSetIds } = await c.req.json()
    const sessions = toSend(c, from, to)
    // The ?? sends the sessions only if refusal gave null, so nothing goes out over an unusable
    // binding. Either call can supply the reason.
    const reason = refusal(c) ?? sendSessions(c.get('world'), userIdOf(c), sessions, trainSetIds)
    if (reason) return refuse(c, reason)
    return ok(c, watchSyncStatus(c.get('world'), userIdOf(c), sessions))
  })

  api.post('/coros/scheduled-workouts', async (c) => {
    const { draftToken } = await c.req.json()
    // A string is a reason, from the binding or from sending; anything else is the result.
    const sent = refusal(c) ?? sendWorkout(c.get('world'), userIdOf(c), String(draftToken))
    return typeof sent === 'string' ? refuse(c, sent) : ok(c, sent)
  })
}

export default routes
