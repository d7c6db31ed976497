import type { Routes } from '../responses.ts'
import { sampleCity } from '../maps/sample-city.ts'
import { publicRoute } from '../sign-in-sessions.ts'

/** Sent as any web server sends a plain file: without an envelope, and nobody needs to be signed in. */
const routes: Routes = (api) => {
  api.get('/map-background', publicRoute, (c) =>
    c.json(sampleCity(), 200, { 'Cache-Control': 'public, max-age=86400' }),
  )
}

export default routes
