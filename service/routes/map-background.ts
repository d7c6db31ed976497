import type { Routes } from '../answers.ts'
import { drawSampleCity } from '../maps/sample-city.ts'
import { open } from '../sessions.ts'

let city: string | undefined

/** A plain file, as any web server might hold it: no envelope, and nobody needs to be signed in. */
const routes: Routes = (api) => {
  api.get('/map-background', open, (c) =>
    c.body((city ??= JSON.stringify(drawSampleCity())), 200, {
      'Content-Type': 'application/json',
      'Cache-Control': 'public, max-age=86400',
    }),
  )
}

export default routes
