/*
 * Lets signed-in runners manage their access keys, and lets scripts read activities with such a
 * key. The script route has no session, so the key from the header takes its place and decides
 * whose diary is read.
 */
import { ACCESS_KEY_HEADER } from '../../src/lib/api/connections.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { apiKeysOf, findActiveApiKey, keyFault, makeApiKey, revokeApiKey } from '../account/api-keys.ts'
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { diaryOf, scheduleBetween } from '../training/diary.ts'

/** Activities for scripts that runners write, and the keys that such scripts need */
const routes: Routes = (api) => {
  api.get('/public-api/keys', (c) => ok(c, apiKeysOf(c.get('world'), userIdOf(c))))
  api.post('/public-api/keys', async (c) => {
    const wanted = await c.req.json()
    const fault = keyFault(wanted)
    if (fault) return refuse(c, fault)
    // `wanted` is used only after `keyFault` has found nothing wrong with it.
    return ok(c, { key: makeApiKey(c.get('world'), userIdOf(c), wanted.name, wanted.scopes) })
  })
  api.delete('/public-api/keys/:id{[0-9]+}', (c) => {
    // The caller's id goes along, so that the key is looked for among their own.
    const wasThere = revokeApiKey(c.get('world'), userIdOf(c), Number(c.req.param('id')))
    return wasThere ? ok(c) : fail(c, 404, 'api-key-not-found')
  })

  api.get('/public/v1/activities', publicRoute, (c) => {
    const holder = findActiveApiKey(c.get('world'), c.req.header(ACCESS_KEY_HEADER) ?? '')
    if (!holder) return fail(c, 401, 'invalid-access-key')
    // An unknown key gets 401; a key that is known but lacks this scope gets 403.
    if (!holder.scopes.includes('user:read')) return fail(c, 403, 'missing-scope')
    const { dateFrom, dateTo } = c.req.query()
    // Both dates are required, and they may be the same day.
    if (!isDateKey(dateFrom) || !isDateKey(dateTo) || dateTo < dateFrom) return fail(c, 400, 'range-invalid')
    const { trainResults } = scheduleBetween(diaryOf(c.get('world'), holder.userId), dateFrom, dateTo)
    return ok(
      c,
      trainResults.map(({ trainResult }) => trainResult),
    )
  })
}

export default routes
