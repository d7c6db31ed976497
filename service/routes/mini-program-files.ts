import { ok, refuse, type Routes } from '../responses.ts'
import { storeFile } from '../files.ts'

const LARGEST_FILE = 15 * 2 ** 20

const routes: Routes = (api) => {
  /** There is no real mini-program that a link could open. */
  api.get('/mini-program/links/:kind', (c) => ok(c, { available: false, link: null }))

  /** Stores a file for the mini-program's save page, which gets its id. */
  api.post('/mini-program/files', async (c) => {
    const { file } = await c.req.parseBody()
    if (!file || typeof file === 'string') return refuse(c, 'invalid-request')
    if (file.size > LARGEST_FILE) return refuse(c, 'mini-program-file-too-large')
    const { objectName } = await storeFile(c.get('world'), 'mini-program', file)
    return ok(c, { id: objectName })
  })
}

export default routes
