import { fail, type Routes } from '../responses.ts'
import { publicRoute } from '../sign-in-sessions.ts'

/** SVG drawings stand in for the pictures of the real service, under the same names, which end in `.webp`. */
const routes: Routes = (api) => {
  api.get('/media/orv-coach/:file', publicRoute, async (c) => {
    const [, key = '', letter = ''] = /^(.+)-([a-d])\.webp$/.exec(c.req.param('file')) ?? []
    // Calculating the poses takes a moment, so the module is only loaded when somebody requests a picture.
    const { demoFrames } = await import('../exercise-demos/index.ts')
    const picture = demoFrames(key)['abcd'.indexOf(letter)]
    if (!letter || !picture) return fail(c, 404, 'not-found')
    return c.body(picture, 200, { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public, max-age=86400' })
  })
}

export default routes
