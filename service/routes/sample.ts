import { ok, type Routes, type ServiceContext } from '../responses.ts'
import { sentCodes } from '../account/codes.ts'
import { faults, type Fault } from '../injected-faults.ts'
import { answerForms } from '../other-forms.ts'
import { personNamed, type Person } from '../people.ts'
import {
  endSignInSessions,
  expireSignInSessions,
  grantSignInSession,
  makeCsrfTokensStale,
} from '../sign-in-sessions.ts'
import { setFeelingReminder } from '../training/feeling.ts'

/**
 * Switches under /api/sample/ with which a test or a developer changes the sample world from outside. Bodies are JSON.
 * `delay`, `refuse` and `cut` don't affect the switches themselves. Only those that change the caller's own records need
 * a sign-in. `person` is an account's name; `path` is written as the client writes it, after /api, and `*` in it stands
 * for anything. Other route files have further switches.
 *
 *   POST sign-in          {person: 'veteran'}                       signs this browser in without a password; the app asks
 *                                                                 how the last run felt only with {isAsked: true}
 *   POST end-sessions     {person: 'runner'}                        signs them out everywhere; without `person`, this browser
 *   POST expire-sessions  {person: 'runner'}                        the same, but as if the sessions had expired
 *   POST stale-csrf       {}                                        the next write of every page is refused with 403
 *   GET  code?to=a@b.cn                                             the last code sent there; without `to`, the last of all
 *   POST clock            {days: 1, hours: 2, minutes: 30}          moves the world's clock ahead by that much
 *   POST clock            {to: '2026-12-23T18:00:00+08:00'}         sets the world's clock to this moment
 *   POST delay            {path: '/schedule/query', ms: 3000}       answers late, but does its work at once
 *   POST refuse           {path: '/team/*', msg: 'team-not-found'}  refused in the envelope; nothing is done
 *   POST refuse           {path: '*', status: 503, times: 1}        an HTTP failure with an empty body, once
 *   POST refuse           {path: '*', status: 409, body: {…}}       any body, as text or JSON
 *   POST cut              {path: '/ai/*', after: 200}               done, but the connection breaks after so many bytes
 *   POST behave           {}                                        ends all delays, refusals and cuts
 *   POST speak            {otherwise: true}                         answers come in the real service's other forms
 *   POST forget           {}                                        the world begins anew
 *
 * `delay`, `refuse` and `cut` also take {method: 'POST'} and {times: 2}; without `times` they last until `behave`.
 */
const routes: Routes = (api) => {
  api.post('/sample/sign-in', async (c) => {
    const { person: name, isAsked = false } = await settingsIn(c)
    const person = personCalled(c, name)
    setFeelingReminder(c.get('world'), person.id, isAsked)
    return ok(c, grantSignInSession(c, person))
  })

  const whose = async (c: ServiceContext) => {
    const { person } = await settingsIn(c)
    return person ? { userId: personCalled(c, person).id } : { id: c.get('sessionId') }
  }
  api.post('/sample/end-sessions', async (c) => ok(c, endSignInSessions(c.get('world'), await whose(c))))
  api.post('/sample/expire-sessions', async (c) =>
    ok(c, expireSignInSessions(c.get('world'), await whose(c))),
  )
  api.post('/sample/stale-csrf', (c) => ok(c, makeCsrfTokensStale(c.get('world'))))

  api.get('/sample/code', (c) => {
    const to = c.req.query('to')
    const sent = sentCodes(c.get('world')).filter(({ address }) => !to || address === to)
    return ok(c, sent.at(-1)?.code ?? null)
  })

  api.post('/sample/clock', async (c) => {
    const world = c.get('world')
    const { to, days = 0, hours = 0, minutes = 0, seconds = 0 } = await settingsIn(c)
    if (to) world.clockOffset = Date.parse(to) - Date.now()
    world.clockOffset += (((days * 24 + hours) * 60 + minutes) * 60 + seconds) * 1000
    return ok(c, world.now().toISOString())
  })

  const disturb = (c: ServiceContext, fault: Fault) => ok(c, void faults(c.get('world')).list.push(fault))
  api.post('/sample/delay', async (c) => {
    const { ms, ...where } = await settingsIn(c)
    return disturb(c, { ...where, delay: ms })
  })
  api.post('/sample/refuse', async (c) => {
    const { path, method, times, ...refusal } = await settingsIn(c)
    return disturb(c, { path, method, times, refusal })
  })
  api.post('/sample/cut', async (c) => {
    const { after = 0, ...where } = await settingsIn(c)
    return disturb(c, { ...where, cutAfter: after })
  })
  api.post('/sample/behave', (c) => ok(c, void faults(c.get('world')).list.splice(0)))

  api.post('/sample/speak', async (c) => {
    const { otherwise = true } = await settingsIn(c)
    answerForms(c.get('world')).isOther = otherwise
    return ok(c)
  })

  api.post('/sample/forget', (c) => {
    const world = c.get('world')
    world.parts.clear()
    world.clockOffset = 0
    return ok(c)
  })
}

/** The switch's settings; many need none. */
const settingsIn = async (c: ServiceContext) => JSON.parse((await c.req.text()) || '{}')

function personCalled(c: ServiceContext, name: string): Person {
  const person = personNamed(c.get('world'), name)
  if (!person) throw new Error(`Nobody is called ${name}`)
  return person
}

export default routes
