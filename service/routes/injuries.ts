/*
 * Lets runners and the people in their teams read and handle injuries. `withMember` guards the
 * list of one team member, and `withInjury` guards a single injury; both first look for the
 * target, then check that injuries are shared, and then check the right to act. An action changes
 * the injury and returns nothing, or returns an error code. After a success, `withInjury` answers
 * with the injury's current record.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { isStatus, parseInjury } from '../body/injury-input.ts'
import { suggestionAfter } from '../body/injury-suggestions.ts'
import {
  addInjuryEvent,
  changeInjuryStatus,
  createInjury,
  injuriesOf,
  injuryRecord,
  injuryWithId,
  removeInjury,
  rewriteInjury,
  type Injury,
} from '../body/injuries.ts'
import { todayOf } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { visibilityFor, type Visibility } from '../visibility/visibility.ts'
import { ownTeam } from '../teams/team-access.ts'
import { ownActivity } from '../training/own-diary.ts'

/**
 * Returns an error code to refuse, or nothing once the change is made. It has to validate before
 * it changes anything, since nothing is rolled back, and it must be synchronous, because its
 * result isn't awaited.
 */
type Action = (c: ServiceContext, injury: Injury, body: unknown) => string | void

const routes: Routes = (api) => {
  // The caller's id goes along because the record is built for whoever asks, who may not be the
  // injured person.
  const answer = (c: ServiceContext, injury: Injury) =>
    ok(c, injuryRecord(c.get('world'), injury, userIdOf(c)))

  function list(c: ServiceContext, ownerId: number) {
    const world = c.get('world')
    // Recovered injuries are left out only for exactly `false`; without the parameter they are
    // listed.
    const wantsAll = c.req.query('includeRecovered') !== 'false'
    const found = injuriesOf(world, ownerId).filter(({ status }) => wantsAll || status !== 'RECOVERED')
    return ok(
      c,
      found.map((injury) => injuryRecord(world, injury, userIdOf(c))),
    )
  }
  async function open(c: ServiceContext, ownerId: number) {
    const world = c.get('world')
    // "Today" is the injured person's, not the caller's, also when a teammate reports the injury.
    // A string result is an error code.
    const input = parseInjury(await c.req.json(), todayOf(world, ownerId))
    if (typeof input === 'string') return refuse(c, input)
    return answer(c, createInjury(world, ownerId, input, userIdOf(c)))
  }
  api.get('/injuries', (c) => list(c, userIdOf(c)))
  api.post('/injuries', (c) => open(c, userIdOf(c)))

  const withMember =
    (mayCall: (visibility: Visibility) => boolean, call: typeof list | typeof open) =>
    (c: ServiceContext) => {
      const [world, memberId] = [c.get('world'), Number(c.req.param('userId'))]
      const team = ownTeam(c)
      if (!team?.members.has(memberId)) return refuse(c, 'member-not-in-team')
      // Visibility is worked out for this one team, whereas `withInjury` names no team.
      const visibility = visibilityFor(world, userIdOf(c), memberId, [team])
      if (!visibility.injuries) return refuse(c, 'health-not-shared')
      return mayCall(visibility) ? call(c, memberId) : refuse(c, 'injury-view-only')
    }
  const ofMember = '/team/:teamId{[0-9]+}/members/:userId{[0-9]+}/injuries'
  api.get(
    ofMember,
    withMember(() => true, list),
  )
  api.post(
    ofMember,
    withMember(({ mayRespond }) => mayRespond, open),
  )

  api.get('/injuries/suggestion', (c) => {
    const world = c.get('world')
    const activity = ownActivity(c, c.req.query('trainResultId'))
    if (!activity) return fail(c, 404, 'train-result-not-found')
    // The id comes from the activity that was found, not from the query text.
    return ok(c, suggestionAfter(world, userIdOf(c), activity.item.trainResult.id))
  })

  const withInjury =
    (mayCall: (visibility: Visibility) => boolean, action: Action) => async (c: ServiceContext) => {
      const injury = injuryWithId(c.get('world'), Number(c.req.param('id')))
      if (!injury) return refuse(c, 'injury-not-found')
      const visibility = visibilityFor(c.get('world'), userIdOf(c), injury.userId)
      if (!visibility.injuries) return refuse(c, 'health-not-shared')
      if (!mayCall(visibility)) return refuse(c, 'injury-view-only')
      // An empty body is read as `null`, so requests without one still parse, and an action that
      // uses the body has to cope with null. The body is parsed after the checks, so a caller
      // without access gets the refusal even if the JSON is malformed.
      const problem = action(c, injury, JSON.parse((await c.req.text()) || 'null'))
      return problem ? refuse(c, problem) : answer(c, injury)
    }
  const see = withInjury(
    () => true,
    () => {},
  )
  // Owners may act on their own injury even without `mayRespond`; everybody else needs it.
  const act = (action: Action) => withInjury(({ isOwn, mayRespond }) => isOwn || mayRespond, action)

  const single = '/injuries/:id{[0-9]+}'
  api.get(single, see)

  api.put(
    single,
    act((c, injury, body) => {
      const input = parseInjury(body, todayOf(c.get('world'), injury.userId))
      if (typeof input === 'string') return input
      rewriteInjury(c.get('world'), injury, input, userIdOf(c))
    }),
  )

  api.put(
    `${single}/status`,
    act((c, injury, body) => {
      if (!isRecord(body) || !isStatus(body.status)) return 'invalid-injury-status'
      changeInjuryStatus(c.get('world'), injury, body.status, userIdOf(c))
    }),
  )

  api.post(
    `${single}/notes`,
    act((c, injury, body) => {
      // A body of the wrong shape ends up as empty text and is refused like a blank note. The
      // limit counts after trimming: 500 characters with spaces around them pass, 501 don't.
      const text = isRecord(body) && typeof body.text === 'string' ? body.text.trim() : ''
      if (!text || text.length > 500) return 'invalid-request'
      addInjuryEvent(c.get('world'), injury, { kind: 'NOTE', text, authorId: userIdOf(c) })
    }),
  )

  api.post(
    `${single}/ack`,
    act((c, injury) => {
      // `act` lets owners in, so they have to be turned away here.
      if (injury.userId === userIdOf(c)) return 'cannot-acknowledge-own-injury'
      addInjuryEvent(c.get('world'), injury, { kind: 'ACK', authorId: userIdOf(c) })
    }),
  )

  api.post(
    `${single}/dismiss`,
    act((c, injury, body) => {
      const text = isRecord(body) ? String(body.prompt) : ''
      addInjuryEvent(c.get('world'), injury, { kind: 'DISMISS', text, authorId: userIdOf(c) })
    }),
  )

  api.delete(
    single,
    act((c, injury) => {
      // This is narrower than `act`: someone who may respond to an injury still can't delete it.
      if (injury.userId !== userIdOf(c)) return 'not-authorized'
      removeInjury(c.get('world'), injury)
    }),
  )
}

export default routes
