import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { sendCode, redeemCode } from '../codes.ts'
import { isAcceptablePassword, isPasswordOf, setPassword } from '../passwords.ts'
import { personNamed } from '../people.ts'
import {
  csrfToken,
  endSessions,
  forgetSessionCookie,
  grantSession,
  renewSession,
  requireUser,
  sentToken,
} from '../sessions.ts'
import { worldPart } from '../world.ts'

const WRONG_PASSWORDS = 10
const WRONG_PASSWORDS_WITHIN = 15 * 60_000

/** When someone last failed to sign in, by person */
const failedSignIns = worldPart('failed-sign-ins', () => new Map<number, number[]>())

async function signIn(c: ServiceContext) {
  const world = c.get('world')
  const { name, password } = await c.req.json()
  const person = personNamed(world, String(name ?? ''))
  if (!person) return refuse(c, 'user-not-found', 404)
  const now = world.now().getTime()
  const failures = (failedSignIns(world).get(person.id) ?? []).filter(
    (at) => at > now - WRONG_PASSWORDS_WITHIN,
  )
  if (failures.length >= WRONG_PASSWORDS) return fail(c, 429, 'authentication-rate-limited')
  // Counted before it is checked, or many guesses at once would count as one.
  failedSignIns(world).set(person.id, [...failures, now])
  if (!(await isPasswordOf(world, person.id, password))) return fail(c, 401, 'password-incorrect')
  failedSignIns(world).delete(person.id)
  return ok(c, grantSession(c, person))
}

/** Sessions, and a forgotten password. */
const routes: Routes = (api) => {
  api.get('/auth/csrf', (c) => ok(c, { token: csrfToken(c) }))
  api.get(
    '/auth/session',
    // That nobody is signed in is an answer; only a session that has ended is a failure.
    async (c, next) => (sentToken(c) ? next() : refuse(c, 'not-signed-in', 401)),
    requireUser,
    (c) => ok(c, renewSession(c)),
  )
  api.post('/login/name', signIn)
  api.post('/login/refresh', requireUser, (c) => ok(c, renewSession(c)))

  api.post('/logout', requireUser, (c) => {
    endSessions(c.get('world'), { id: c.get('sessionId') })
    forgetSessionCookie(c)
    return ok(c, { ok: true })
  })

  api.post('/email-verification/code', async (c) => {
    const { email, purpose } = await c.req.json()
    if (purpose !== 'PASSWORD_RESET') return refuse(c, 'invalid-request')
    const person = personNamed(c.get('world'), String(email ?? ''))
    if (!person) return refuse(c, 'user-not-found', 404)
    const refusal = sendCode(c.get('world'), purpose, person.email)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/password/reset', async (c) => {
    const world = c.get('world')
    const { email, code, newPassword } = await c.req.json()
    const person = personNamed(world, String(email ?? ''))
    if (!person) return refuse(c, 'user-not-found', 404)
    if (!isAcceptablePassword(newPassword)) return refuse(c, 'invalid-password')
    const refusal = redeemCode(world, 'PASSWORD_RESET', person.email, code)
    if (refusal) return refuse(c, refusal)
    setPassword(world, person.id, newPassword)
    failedSignIns(world).delete(person.id)
    endSessions(world, { userId: person.id })
    return ok(c)
  })
}

export default routes
