import type { DisplayPreferences } from '../../src/lib/api/preferences.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes } from '../answers.ts'
import { sampleId } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { worldPart } from '../world.ts'

/** The newcomer, like every new account, has yet to confirm the settings that all begin with. */
const displayPreferences = worldPart('display-preferences', (world) => {
  const settingsConfirmedAt = new Date(world.now().getTime() - 90 * 86_400_000).toISOString()
  const longStanding = Object.values(sampleId).filter((id) => id !== sampleId.newcomer)
  return new Map<number, DisplayPreferences>(longStanding.map((id) => [id, { settingsConfirmedAt }]))
})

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
