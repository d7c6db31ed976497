import { ok, refuse, type Routes } from '../answers.ts'
import { addZone, deleteZone, suggestZones, zonesOf } from '../segments/zones.ts'
import { userOf } from '../sessions.ts'

/** Where nothing is found */
const routes: Routes = (api) => {
  api.get('/segments/privacy-zones', (c) => ok(c, zonesOf(c.get('world'), userOf(c))))
  api.get('/segments/privacy-zones/suggestions', (c) => ok(c, suggestZones(c.get('world'), userOf(c))))
  api.post('/segments/privacy-zones', async (c) => {
    const fault = addZone(c.get('world'), userOf(c), await c.req.json())
    return fault ? refuse(c, fault) : ok(c, zonesOf(c.get('world'), userOf(c)))
  })
  api.delete('/segments/privacy-zones/:zoneId{[0-9]+}', (c) => {
    deleteZone(c.get('world'), userOf(c), Number(c.req.param('zoneId')))
    return ok(c, zonesOf(c.get('world'), userOf(c)))
  })
}

export default routes
