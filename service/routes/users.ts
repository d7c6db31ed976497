/*
 * Registers the account routes on the API, with all their state in the request's `World`. Sign-up
 * is marked with `publicRoute`, while the routes that change or close an account run `ownAccount`
 * first, so their handlers take the person from `personOf` and don't read the id again. Input is
 * checked before anything is written: `parseDetailChanges` and `uploadedPicture` return a string
 * for a fault, which goes to `refuse`.
 */
import { createMiddleware } from 'hono/factory'
import { PERSON_IDS } from '../../src/inbox/notices/notice.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { parseDetailChanges, registrationFault } from '../account/details.ts'
import { setPassword } from '../account/passwords.ts'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../responses.ts'
import { injuriesOf } from '../body/injuries.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { forgetFriendsOf } from '../friendships.ts'
import { dropNotices } from '../notices.ts'
import { addPerson, people, personCard, personNamed } from '../people.ts'
import {
  endSignInSessions,
  forgetSessionCookie,
  personOf,
  publicRoute,
  userIdOf,
} from '../sign-in-sessions.ts'
import { leaveTeam, teamsOf } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { fillInboxes } from '../sample-notices.ts'

/** People can only change or delete their own account. */
const ownAccount = createMiddleware<ServiceEnv, '/:id'>(async (c, next) => {
  const id = Number(c.req.param('id'))
  if (!people(c.get('world')).has(id)) return fail(c, 404, 'user-not-found')
  if (id !== userIdOf(c)) return fail(c, 402, 'unauthorized')
  await next()
})

/**
 * Only digits match, so `Number` on the id can't give NaN in the handlers.
 */
const account = '/user/:id{[0-9]+}'

/** When somebody closes their account, deletes notices that they sent, and those about them or their injuries. */
function dropNoticesOf(world: World, userId: number) {
  // Has to come before `dropNotices`, which can only filter notices that are already there.
  fillInboxes(world)
  const injuryIds = injuriesOf(world, userId).map(({ id }) => id)
  // A missing `injuryId` becomes NaN, which matches no numeric id, while a text such as "12" still
  // matches injury 12. The person fields are compared strictly, so there only a number matches.
  dropNotices(
    world,
    ({ senderId, content }) =>
      senderId === userId ||
      (isRecord(content) &&
        (PERSON_IDS.some((field) => content[field] === userId) ||
          injuryIds.includes(Number(content.injuryId)))),
  )
}

const routes: Routes = (api) => {
  api.post('/user', publicRoute, async (c) => {
    const world = c.get('world')
    const body = await c.req.json()
    const fault = registrationFault(body)
    if (fault) return refuse(c, fault)
    const { name, password, nickname, email, gender } = body
    if (personNamed(world, name)) return fail(c, 409, 'name-duplicated')
    if (personNamed(world, email)) return fail(c, 409, 'email-duplicated')
    const person = addPerson(world, {
      name: name.trim(),
      nickname: nickname.trim(),
      email: email.trim(),
      gender,
    })
    // Needs the id that `addPerson` gives; the password isn't among the details passed there.
    setPassword(world, person.id, password)
    return ok(c, person)
  })

  api.get(account, (c) => {
    const person = people(c.get('world')).get(Number(c.req.param('id')))
    if (!person) return fail(c, 404, 'user-not-found')
    return ok(c, person.id === userIdOf(c) ? person : personCard(person))
  })

  api.put(account, ownAccount, async (c) => {
    const changes = parseDetailChanges(await c.req.json())
    return typeof changes === 'string' ? refuse(c, changes) : ok(c, Object.assign(personOf(c), changes))
  })

  api.post(`${account}/avatar`, ownAccount, async (c) => {
    const picture = await uploadedPicture(c)
    // Leaves before `deleteFile`, so a refused upload keeps the old picture.
    if (typeof picture === 'string') return refuse(c, picture)
    const person = personOf(c)
    deleteFile(c.get('world'), person.avatarObject)
    person.avatarObject = await storeFile(c.get('world'), 'avatar', picture)
    return ok(c, person)
  })

  api.delete(account, ownAccount, (c) => {
    const world = c.get('world')
    const person = personOf(c)
    const teams = teamsOf(world, person.id)
    // Checked before anything is removed, so a refusal leaves the account whole. An owner alone in
    // a team (size 1) may go, as may a plain member of a team of five; an owner with one other
    // member may not.
    if (teams.some(({ members }) => members.get(person.id) === 'OWNER' && members.size > 1))
      return refuse(c, 'owned-team-not-empty')
    for (const team of teams) leaveTeam(world, team, person.id)
    forgetFriendsOf(world, person.id)
    dropNoticesOf(world, person.id)
    deleteFile(world, person.avatarObject)
    people(world).delete(person.id)
    endSignInSessions(world, { userId: person.id })
    forgetSessionCookie(c)
    return ok(c)
  })
}

export default routes
