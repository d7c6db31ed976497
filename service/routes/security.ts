import { createMiddleware } from 'hono/factory'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../answers.ts'
import { redeemCode, sendCode } from '../codes.ts'
import { isAcceptablePassword, isPasswordOf, setPassword } from '../passwords.ts'
import { isEmail, people, personNamed } from '../people.ts'
import { endSessions, grantSession, personOf, requireUser, userOf } from '../sessions.ts'
import { worldPart } from '../world.ts'

/** QQ numbers by the person they are bound to */
const qqNumbers = worldPart('qq-numbers', () => new Map<number, string>())

/** Every change of a login asks for the password again. */
const checkPassword = createMiddleware<ServiceEnv>(async (c, next) => {
  const { currentPassword, password } = await c.req.json()
  const isRight = await isPasswordOf(c.get('world'), userOf(c), currentPassword ?? password)
  return isRight ? next() : fail(c, 401, 'password-incorrect')
})

const routes: Routes = (api) => {
  api.post('/user/password/verify', requireUser, checkPassword, (c) => ok(c))

  api.post('/user/password/change', requireUser, checkPassword, async (c) => {
    const world = c.get('world')
    const { newPassword } = await c.req.json()
    if (!isAcceptablePassword(newPassword)) return refuse(c, 'invalid-password')
    setPassword(world, userOf(c), newPassword)
    // Whoever else is signed in with the old password is out; this device goes on with a session of its own.
    endSessions(world, { userId: userOf(c) })
    return ok(c, grantSession(c, personOf(c)))
  })

  api.post('/user/email/verify-code', requireUser, checkPassword, (c) => {
    const { email, emailVerified } = personOf(c)
    const refusal = emailVerified ? 'email-already-verified' : sendCode(c.get('world'), 'EMAIL_VERIFY', email)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/email/verify', requireUser, checkPassword, async (c) => {
    const person = personOf(c)
    const { code } = await c.req.json()
    const refusal = redeemCode(c.get('world'), 'EMAIL_VERIFY', person.email, code)
    if (refusal) return refuse(c, refusal)
    person.emailVerified = true
    return ok(c, { email: person.email, emailVerified: true })
  })

  const checkNewEmail = createMiddleware<ServiceEnv>(async (c, next) => {
    const { newEmail } = await c.req.json()
    if (!isEmail(newEmail)) return refuse(c, 'invalid-email')
    const owner = personNamed(c.get('world'), newEmail)
    if (owner) return refuse(c, owner.id === userOf(c) ? 'email-unchanged' : 'email-duplicated')
    return next()
  })

  api.post('/user/email/change-code', requireUser, checkPassword, checkNewEmail, async (c) => {
    const { newEmail } = await c.req.json()
    const refusal = sendCode(c.get('world'), 'EMAIL_CHANGE', newEmail.trim())
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/email/change', requireUser, checkPassword, checkNewEmail, async (c) => {
    const body = await c.req.json()
    const email = body.newEmail.trim()
    const refusal = redeemCode(c.get('world'), 'EMAIL_CHANGE', email, body.code)
    if (refusal) return refuse(c, refusal)
    Object.assign(personOf(c), { email, emailVerified: true })
    return ok(c, { email, emailVerified: true })
  })

  const binding = (numbers: Map<number, string>, userId: number) => ({
    qqNumber: numbers.get(userId) ?? '',
    verified: numbers.has(userId),
  })

  api.get('/user/qq/binding', requireUser, (c) => ok(c, binding(qqNumbers(c.get('world')), userOf(c))))

  const checkQqNumber = createMiddleware<ServiceEnv>(async (c, next) => {
    const { qqNumber } = await c.req.json()
    if (!/^[1-9]\d{4,11}$/.test(qqNumber)) return refuse(c, 'invalid-qq-number')
    const everyone = people(c.get('world'))
    const owner = [...qqNumbers(c.get('world'))].find(
      ([id, number]) => number === qqNumber && everyone.has(id),
    )
    if (owner) return refuse(c, owner[0] === userOf(c) ? 'qq-number-unchanged' : 'qq-number-occupied')
    return next()
  })

  api.post('/user/qq/binding-code', requireUser, checkPassword, checkQqNumber, async (c) => {
    const { qqNumber } = await c.req.json()
    const refusal = sendCode(c.get('world'), 'QQ_BINDING', `${qqNumber}@qq.com`)
    return refusal ? refuse(c, refusal) : ok(c)
  })

  api.post('/user/qq/binding', requireUser, checkPassword, checkQqNumber, async (c) => {
    const { qqNumber, code } = await c.req.json()
    const refusal = redeemCode(c.get('world'), 'QQ_BINDING', `${qqNumber}@qq.com`, code)
    if (refusal) return refuse(c, refusal)
    qqNumbers(c.get('world')).set(userOf(c), qqNumber)
    return ok(c, binding(qqNumbers(c.get('world')), userOf(c)))
  })

  api.post('/user/qq/unbind', requireUser, checkPassword, (c) => {
    qqNumbers(c.get('world')).delete(userOf(c))
    return ok(c, binding(qqNumbers(c.get('world')), userOf(c)))
  })
}

export default routes
