/*
 * Changes an account's password, email address and QQ number. Each change passes `checkPassword`
 * first, then any check of the new value, and only then its handler. A new address or number takes
 * two requests: one sends a code, the other redeems it and stores the value. Both requests run the
 * same checks, because the value may have been taken in between.
 */
import { createMiddleware } from 'hono/factory'
import { isAcceptablePassword } from '../../src/lib/account/password.ts'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { redeemCode, sendCode } from '../account/codes.ts'
import { isPasswordOf, setPassword } from '../account/passwords.ts'
import { bindQq, qqBindingOf, qqNumberFault, unbindQq } from '../account/qq.ts'
import { isEmail, personNamed } from '../people.ts'
import { endSignInSessions, grantSignInSession, personOf, userIdOf } from '../sign-in-sessions.ts'

/** Every change here needs the current password. */
const checkPassword = createMiddleware<ServiceEnv>(async (c, next) => {
  // Later handlers can read the body again, since Hono keeps it after the first read.
  const { currentPassword, password } = await c.req.json()
  // `currentPassword` wins if both fields are sent; `password` counts only without it.
  const isRight = await isPasswordOf(c.get('world'), userIdOf(c), currentPassword ?? password)
  return isRight ? next() : fail(c, 401, 'password-incorrect')
})

const routes: Routes = (api) => {
  api.post('/user/password/verify', checkPassword, (c) => ok(c))

  api.post('/user/password/change', checkPassword, async (c) => {
    const world = c.get('world')
    const { newPassword } = await c.req.json()
    // Checked before anything changes, so a refused password leaves the old one and all sessions
    // in place.
    if (!isAcceptablePassword(newPassword)) return refuse(c, 'invalid-password')
    setPassword(world, userIdOf(c), newPassword)
    // Signs out all devices; this one gets a new session.
    endSignInSessions(world, { userId: userIdOf(c) })
    // Has to follow the sign-out, which would otherwise end the new session too.
    return ok(c, grantSignInSession(c, personOf(c)))
  })

  api.post('/user/email/verify-code', checkPassword, (c) => {
    const { email, emailVerified } = personOf(c)
    // No code is sent for an address that is already verified. `sendCode` returns a reason only if
    // it refuses.
    const refusal = emailVerified ? 'email-already-verified' : sendCode(c.get('world'), 'EMAIL_VERIFY', email)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/email/verify', checkPassword, async (c) => {
    const person = personOf(c)
    const { code } = await c.req.json()
    // The code is redeemed for the address that the account has now, not for one named in the
    // request.
    const refusal = redeemCode(c.get('world'), 'EMAIL_VERIFY', person.email, code)
    if (refusal) return refuse(c, refusal)
    person.emailVerified = true
    return ok(c, { email: person.email, emailVerified: true })
  })

  const checkNewEmail = createMiddleware<ServiceEnv>(async (c, next) => {
    const { newEmail } = await c.req.json()
    if (!isEmail(newEmail)) return refuse(c, 'invalid-email')
    const owner = personNamed(c.get('world'), newEmail)
    // Tells the caller's own address apart from one that belongs to another account.
    if (owner) return refuse(c, owner.id === userIdOf(c) ? 'email-unchanged' : 'email-duplicated')
    return next()
  })

  api.post('/user/email/change-code', checkPassword, checkNewEmail, async (c) => {
    const { newEmail } = await c.req.json()
    const refusal = sendCode(c.get('world'), 'EMAIL_CHANGE', newEmail.trim())
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/email/change', checkPassword, checkNewEmail, async (c) => {
    const body = await c.req.json()
    // Trimmed just as when the code was sent, so that both steps name the same address.
    const email = body.newEmail.trim()
    const refusal = redeemCode(c.get('world'), 'EMAIL_CHANGE', email, body.code)
    if (refusal) return refuse(c, refusal)
    // The redeemed code has shown that the address works, so it counts as verified at once.
    Object.assign(personOf(c), { email, emailVerified: true })
    return ok(c, { email, emailVerified: true })
  })

  // Reads the state anew on each call, so the routes below answer with the binding after their
  // change.
  const binding = (c: ServiceContext) => qqBindingOf(c.get('world'), userIdOf(c))
  api.get('/user/qq/binding', (c) => ok(c, binding(c)))

  const checkQqNumber = createMiddleware<ServiceEnv>(async (c, next) => {
    const { qqNumber } = await c.req.json()
    const fault = qqNumberFault(c.get('world'), userIdOf(c), qqNumber)
    return fault ? refuse(c, fault) : next()
  })

  api.post('/user/qq/binding-code', checkPassword, checkQqNumber, async (c) => {
    const { qqNumber } = await c.req.json()
    // The code goes to the mailbox that belongs to the QQ number, so only someone who can read it
    // can bind the number.
    const refusal = sendCode(c.get('world'), 'QQ_BINDING', `${qqNumber}@qq.com`)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/qq/binding', checkPassword, checkQqNumber, async (c) => {
    const { qqNumber, code } = await c.req.json()
    // The address must be built exactly as for sending, or the code won't be found.
    const refusal = redeemCode(c.get('world'), 'QQ_BINDING', `${qqNumber}@qq.com`, code)
    if (refusal) return refuse(c, refusal)
    bindQq(c.get('world'), userIdOf(c), qqNumber)
    return ok(c, binding(c))
  })

  api.post('/user/qq/unbind', checkPassword, (c) => {
    unbindQq(c.get('world'), userIdOf(c))
    return ok(c, binding(c))
  })
}

export default routes
