import { fail, type Routes } from '../answers.ts'
import { files } from '../files.ts'
import { open } from '../sessions.ts'

/** Stored files open with their key alone, since pictures in a page bring no headers. */
const routes: Routes = (api) => {
  api.get('/storage/:name{.+}', open, (c) => {
    const file = files(c.get('world')).get(c.req.param('name'))
    const { case_name: caseName, access_key: accessKey } = c.req.query()
    if (!file || file.caseName !== caseName || file.accessKey !== accessKey) return fail(c, 404, 'not-found')
    return c.body(file.bytes, 200, {
      'Content-Type': file.type || 'application/octet-stream',
      'Cache-Control': 'private, max-age=31536000, immutable',
      'X-Content-Type-Options': 'nosniff',
      // An upload opened by itself must not run as a page of this address.
      'Content-Security-Policy': "sandbox; default-src 'none'",
    })
  })
}

export default routes
