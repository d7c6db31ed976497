import type { BodyCheckin } from '../../src/lib/api/status.ts'
import { CHECKIN_OVERALL_OPTIONS, LONGEST_NOTE, PAIN_TREND_OPTIONS } from '../../src/body/status/checkin.ts'
import { fail, ok, refuse, type Routes } from '../answers.ts'
import { people, todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { bodyStatusOf, checkinOf, openInjuriesOf, sharedBodyOf } from '../training/body.ts'
import { injuryWithId, isPainScore, tellOfInjury } from '../training/injuries.ts'
import { preferredSources, recoveryOf } from '../training/recovery.ts'

function checkinFault({ overall, note, injuries }: BodyCheckin, ownIds: readonly number[]): string | null {
  if (!CHECKIN_OVERALL_OPTIONS.some(({ value }) => value === overall)) return 'status-overall-invalid'
  if ((note ?? '').length > LONGEST_NOTE) return 'status-note-too-long'
  for (const { injuryId, painScore, trend } of injuries) {
    if (!ownIds.includes(injuryId)) return 'injury-not-found'
    if (!isPainScore(painScore)) return 'status-pain-invalid'
    if (trend && !PAIN_TREND_OPTIONS.some(({ value }) => value === trend)) return 'status-trend-invalid'
  }
  return null
}

/** How the caller's body is, and what they see of their teammates'. */
const routes: Routes = (api) => {
  api.use('/status/*', requireUser)

  api.get('/status/me', (c) => ok(c, bodyStatusOf(c.get('world'), userOf(c)).status))
  api.get('/status/me/body', (c) => ok(c, bodyStatusOf(c.get('world'), userOf(c))))

  api.put('/status/me/body/preferred', async (c) => {
    const { metric, provider } = await c.req.json()
    const world = c.get('world')
    const { recovery } = recoveryOf(world, userOf(c))
    if (!recovery.find(({ key }) => key === metric)?.providers.includes(provider))
      return refuse(c, 'invalid-request')
    const since = todayOf(world, userOf(c))
    preferredSources(world).set(`${userOf(c)} ${metric}`, { provider, since })
    return ok(c, bodyStatusOf(world, userOf(c)))
  })

  api.post('/status/checkins', async (c) => {
    const checkin: BodyCheckin = await c.req.json()
    const world = c.get('world')
    const injuries = openInjuriesOf(world, userOf(c))
    const fault = checkinFault(
      checkin,
      injuries.map(({ id }) => id),
    )
    if (fault) return refuse(c, fault)
    const { overall, note } = checkin
    for (const { injuryId, painScore, trend } of checkin.injuries) {
      const injury = injuryWithId(world, injuryId)!
      injury.painScore = painScore ?? injury.painScore
      tellOfInjury(world, injury, { kind: 'CHECKIN', painScore, trend })
    }
    checkinOf(world).set(userOf(c), { overall, note, at: world.now().toISOString() })
    return ok(c, bodyStatusOf(world, userOf(c)).status)
  })

  api.get('/status/users/:id{[0-9]+}/:part{(body)?}', (c) => {
    const userId = Number(c.req.param('id'))
    if (!people(c.get('world')).has(userId)) return fail(c, 404, 'user-not-found')
    const body = sharedBodyOf(c.get('world'), userOf(c), userId)
    if (!body) return refuse(c, 'status-not-shared')
    return ok(c, c.req.param('part') ? body : body.status)
  })
}

export default routes
