import type { DisplayPreferences } from '../../src/lib/api/preferences.ts'
import { isRecord } from '@/lib/checks'
import { ok, refuse, type Routes } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { worldPart } from '../world.ts'

const displayPreferences = worldPart('display-preferences', () => new Map<number, DisplayPreferences>())

const routes: Routes = (api) => {
  api.get('/user/display-preferences', requireUser, (c) =>
    ok(c, { preferences: displayPreferences(c.get('world')).get(userOf(c)) ?? {} }),
  )

  api.patch('/user/display-preferences', requireUser, async (c) => {
    const changes: unknown = await c.req.json()
    if (!isRecord(changes)) return refuse(c, 'invalid-request')
    const all = displayPreferences(c.get('world'))
    const merged = Object.entries({ ...all.get(userOf(c)), ...changes })
    const preferences = Object.fromEntries(merged.filter(([, value]) => value !== null))
    all.set(userOf(c), preferences)
    return ok(c, { preferences })
  })
}

export default routes
