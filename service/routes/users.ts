import { createMiddleware } from 'hono/factory'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../answers.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { isAcceptablePassword, setPassword } from '../passwords.ts'
import { addPerson, isEmail, people, personCard, personNamed, type Person } from '../people.ts'
import { endSessions, forgetSessionCookie, personOf, requireUser } from '../sessions.ts'

const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.trim().length > 0 && value.length <= longest

function isTimeZone(value: unknown): boolean {
  try {
    return typeof value === 'string' && Boolean(new Intl.DateTimeFormat('en', { timeZone: value }))
  } catch {
    return false
  }
}

/** What people may change of themselves, and the refusal of a value that won't do. */
const changeable: Partial<Record<keyof Person, [isValid: (value: unknown) => boolean, refusal: string]>> = {
  nickname: [(value) => isText(value, 64), 'invalid-request'],
  gender: [(value) => ['MALE', 'FEMALE', ''].includes(value as string), 'invalid-gender'],
  timezone: [isTimeZone, 'invalid-timezone'],
  coachTone: [(value) => value === '' || isText(value, 64), 'invalid-request'],
}

/** Nobody changes or deletes someone else. */
const ownAccount = createMiddleware<ServiceEnv, '/:id'>(async (c, next) => {
  const id = Number(c.req.param('id'))
  if (!people(c.get('world')).has(id)) return fail(c, 404, 'user-not-found')
  if (id !== c.get('userId')) return fail(c, 402, 'unauthorized')
  await next()
})

const account = '/user/:id{[0-9]+}'

const routes: Routes = (api) => {
  api.post('/user', async (c) => {
    const world = c.get('world')
    const { name, password, nickname, email, gender } = await c.req.json()
    if (!isText(name, 128) || !isText(nickname, 64)) return refuse(c, 'invalid-request')
    if (!isAcceptablePassword(password)) return refuse(c, 'invalid-password')
    if (!isEmail(email)) return refuse(c, 'invalid-email')
    if (gender !== 'MALE' && gender !== 'FEMALE') return refuse(c, 'invalid-gender')
    if (personNamed(world, name)) return fail(c, 409, 'name-duplicated')
    if (personNamed(world, email)) return fail(c, 409, 'email-duplicated')
    const person = addPerson(world, {
      name: name.trim(),
      nickname: nickname.trim(),
      email: email.trim(),
      gender,
    })
    setPassword(world, person.id, password)
    return ok(c, person)
  })

  api.get(account, requireUser, (c) => {
    const person = people(c.get('world')).get(Number(c.req.param('id')))
    if (!person) return fail(c, 404, 'user-not-found')
    return ok(c, person.id === c.get('userId') ? person : personCard(person))
  })

  api.put(account, requireUser, ownAccount, async (c) => {
    const body: Record<string, unknown> = await c.req.json()
    const changes: Partial<Person> = {}
    for (const [field, [isValid, refusal]] of Object.entries(changeable)) {
      const value = body[field]
      if (value === undefined) continue
      if (!isValid(value)) return refuse(c, refusal)
      Object.assign(changes, { [field]: (value as string).trim() })
    }
    return ok(c, Object.assign(personOf(c), changes))
  })

  api.post(`${account}/avatar`, requireUser, ownAccount, async (c) => {
    const picture = await uploadedPicture(c)
    if (typeof picture === 'string') return refuse(c, picture)
    const person = personOf(c)
    deleteFile(c.get('world'), person.avatarObject)
    person.avatarObject = await storeFile(c.get('world'), 'avatar', picture)
    return ok(c, person)
  })

  api.delete(account, requireUser, ownAccount, (c) => {
    const world = c.get('world')
    const person = personOf(c)
    deleteFile(world, person.avatarObject)
    people(world).delete(person.id)
    endSessions(world, { userId: person.id })
    forgetSessionCookie(c)
    return ok(c)
  })
}

export default routes
