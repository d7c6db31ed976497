import { trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { isInLibrary } from '../library/shelf.ts'

/** Readers' reports of errors in a source. They aren't stored, because the sample world has no editors. */
const routes: Routes = (api) => {
  api.post('/kb/source-reports', async (c) => {
    const { surface, title, reason } = await c.req.json()
    if (!trimmedText(reason)) return refuse(c, 'report-reason-required')
    return surface === 'LIBRARY' && !isInLibrary(title) ? refuse(c, 'book-not-in-library') : ok(c)
  })
}

export default routes
