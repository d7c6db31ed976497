/*
 * Draws the map tile that the query names and returns it as a PNG that may be cached for a day.
 */
import { refuse, type Routes } from '../responses.ts'
import { drawSatelliteTile } from '../maps/sample-satellite.ts'
import { publicRoute } from '../sign-in-sessions.ts'

/** Satellite pictures, requested in the same way as from a map provider */
const routes: Routes = (api) => {
  api.get('/satellite/appmaptile', publicRoute, (c) => {
    const [x, y, z] = ['x', 'y', 'z'].map((name) => Number(c.req.query(name)))
    // A missing number becomes NaN and fails `isInteger`.
    const isTile = [x, y, z].every(Number.isInteger) && z! >= 0 && z! <= 18 && Math.min(x!, y!) >= 0
    // Zoom z has 2 ** z tiles a side: at zoom 3, x and y run from 0 to 7.
    if (!isTile || Math.max(x!, y!) >= 2 ** z!) return refuse(c, 'invalid-request')
    return c.body(drawSatelliteTile(x!, y!, z!), 200, {
      'Content-Type': 'image/png',
      'Cache-Control': 'public, max-age=86400',
    })
  })
}

export default routes
