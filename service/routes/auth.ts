/*
 * Handles signing in and out, renewing a session and resetting a forgotten password. Signing in
 * checks the name and password before it grants a session, while /auth/session and /login/refresh
 * both renew one that exists. A reset takes two public calls in order: the first sends a code to
 * the person's email address, the second redeems that code, stores the new password and ends the
 * person's sessions.
 */
import { isAcceptablePassword } from '../../src/lib/account/password.ts'
import { redeemCode, sendCode } from '../account/codes.ts'
import { setPassword } from '../account/passwords.ts'
import { forgetFailedSignIns, personSigningIn } from '../account/sign-in.ts'
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { personNamed } from '../people.ts'
import {
  csrfToken,
  endSignInSessions,
  forgetSessionCookie,
  grantSignInSession,
  publicRoute,
  renewSession,
  requireUser,
  sentToken,
} from '../sign-in-sessions.ts'

/** Signing in and out, and resetting a forgotten password. */
const routes: Routes = (api) => {
  api.get('/auth/csrf', publicRoute, (c) => ok(c, { token: csrfToken(c) }))
  api.get(
    '/auth/session',
    publicRoute,
    // Somebody who sends no token gets HTTP 200 with a refusal; HTTP 401 means that the session has ended.
    async (c, next) => (sentToken(c) ? next() : refuse(c, 'not-signed-in', 401)),
    requireUser,
    (c) => ok(c, renewSession(c)),
  )
  api.post('/login/name', publicRoute, async (c) => {
    const { name, password } = await c.req.json()
    const person = await personSigningIn(c.get('world'), name, password)
    if (person === 'user-not-found') return refuse(c, person, 404)
    // A string is a reason instead of a person: a wrong password answers 401, every other reason
    // left at this point 429.
    if (typeof person === 'string') return fail(c, person === 'password-incorrect' ? 401 : 429, person)
    return ok(c, grantSignInSession(c, person))
  })
  api.post('/login/refresh', (c) => ok(c, renewSession(c)))

  api.post('/logout', (c) => {
    endSignInSessions(c.get('world'), { id: c.get('sessionId') })
    forgetSessionCookie(c)
    return ok(c, { ok: true })
  })

  api.post('/email-verification/code', publicRoute, async (c) => {
    const { email, purpose } = await c.req.json()
    if (purpose !== 'PASSWORD_RESET') return refuse(c, 'invalid-request')
    const person = personNamed(c.get('world'), String(email ?? ''))
    if (!person) return refuse(c, 'user-not-found', 404)
    const refusal = sendCode(c.get('world'), purpose, person.email)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/password/reset', publicRoute, async (c) => {
    const world = c.get('world')
    const { email, code, newPassword } = await c.req.json()
    const person = personNamed(world, String(email ?? ''))
    if (!person) return refuse(c, 'user-not-found', 404)
    // The password is checked before the code is redeemed, so somebody whose new password is
    // refused can try again with the same code.
    if (!isAcceptablePassword(newPassword)) return refuse(c, 'invalid-password')
    const refusal = redeemCode(world, 'PASSWORD_RESET', person.email, code)
    if (refusal) return refuse(c, refusal)
    setPassword(world, person.id, newPassword)
    forgetFailedSignIns(world, person.id)
    // Selects by user rather than by session id as /logout does, so sessions opened elsewhere with
    // the old password end too.
    endSignInSessions(world, { userId: person.id })
    return ok(c)
  })
}

export default routes
