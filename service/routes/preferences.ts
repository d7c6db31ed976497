/*
 * Reads and changes the caller's display preferences; both answers hold the preferences in the
 * same form.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { changePreferences, preferencesOf } from '../account/preferences.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { keepJoined } from '../segments/members.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  const path = '/user/display-preferences'
  api.get(path, (c) => ok(c, { preferences: preferencesOf(c.get('world'), userIdOf(c)) }))
  api.patch(path, async (c) => {
    const changes: unknown = await c.req.json()
    if (!isRecord(changes)) return refuse(c, 'invalid-request')
    // Must run before the change, while the old preferences still stand. Only an explicit false
    // counts; a request that leaves the field out doesn't trigger it.
    if (changes.segmentAutoJoin === false) keepJoined(c.get('world'), userIdOf(c))
    return ok(c, { preferences: changePreferences(c.get('world'), userIdOf(c), changes) })
  })
}

export default routes
