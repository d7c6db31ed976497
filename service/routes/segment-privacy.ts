/*
 * Lists, suggests, adds and removes the privacy zones of the caller, whose id always comes from
 * the session and not from the request. Adding and removing both answer with the list as it is
 * after the change, so a client can replace its own copy.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { addPrivacyZone, privacyZonesOf, removePrivacyZone, suggestPrivacyZones } from '../segments/zones.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** The caller's privacy zones: no new segment from their runs begins or ends in them. */
const routes: Routes = (api) => {
  api.get('/segments/privacy-zones', (c) => ok(c, privacyZonesOf(c.get('world'), userIdOf(c))))
  api.get('/segments/privacy-zones/suggestions', (c) =>
    ok(c, suggestPrivacyZones(c.get('world'), userIdOf(c))),
  )
  api.post('/segments/privacy-zones', async (c) => {
    // A truthy result is the error code to refuse with; otherwise the list is read anew.
    const fault = addPrivacyZone(c.get('world'), userIdOf(c), await c.req.json())
    return fault ? refuse(c, fault) : ok(c, privacyZonesOf(c.get('world'), userIdOf(c)))
  })
  api.delete('/segments/privacy-zones/:zoneId{[0-9]+}', (c) => {
    removePrivacyZone(c.get('world'), userIdOf(c), Number(c.req.param('zoneId')))
    return ok(c, privacyZonesOf(c.get('world'), userIdOf(c)))
  })
}

export default routes
