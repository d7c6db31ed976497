/*
 * Answers body status over HTTP, the caller's own as well as somebody else's. The caller's routes
 * read with bodyStatusOf and the others with sharedBodyOf, and the short routes give just the
 * status part of the same body. Both writes change the world first and then read the body again,
 * so the answer already shows the change.
 */
import type { Context } from 'hono'
import type { BodyStatus } from '../../src/lib/api/status.ts'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../responses.ts'
import { preferSource } from '../body/recovery.ts'
import { bodyStatusOf, saveCheckin, sharedBodyOf } from '../body/status.ts'
import { people } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** The caller's body status, and what they may see of somebody else's */
const routes: Routes = (api) => {
  api.get('/status/me', (c) => ok(c, bodyStatusOf(c.get('world'), userIdOf(c)).status))
  api.get('/status/me/body', (c) => ok(c, bodyStatusOf(c.get('world'), userIdOf(c))))

  api.put('/status/me/body/preferred', async (c) => {
    const { metric, provider } = await c.req.json()
    const isPreferred = preferSource(c.get('world'), userIdOf(c), metric, provider)
    return isPreferred ? ok(c, bodyStatusOf(c.get('world'), userIdOf(c))) : refuse(c, 'invalid-request')
  })

  api.post('/status/checkins', async (c) => {
    const refusal = saveCheckin(c.get('world'), userIdOf(c), await c.req.json())
    return refusal ? refuse(c, refusal) : ok(c, bodyStatusOf(c.get('world'), userIdOf(c)).status)
  })

  // Builds a handler that answers one part of another person's body. An unknown id gives a 404,
  // while a known person without a body for this caller gives status-not-shared.
  const ofTeammate = (part: (body: BodyStatus) => unknown) => (c: Context<ServiceEnv, '/:id'>) => {
    const userId = Number(c.req.param('id'))
    if (!people(c.get('world')).has(userId)) return fail(c, 404, 'user-not-found')
    const body = sharedBodyOf(c.get('world'), userIdOf(c), userId)
    return body ? ok(c, part(body)) : refuse(c, 'status-not-shared')
  }
  api.get(
    '/status/users/:id{[0-9]+}',
    ofTeammate(({ status }) => status),
  )
  api.get(
    '/status/users/:id{[0-9]+}/body',
    ofTeammate((body) => body),
  )
}

export default routes
