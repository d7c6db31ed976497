/*
 * Lists the runner's consents and records a decision about one. A successful decision is answered
 * with the whole updated list, so the client needn't ask again.
 */
import { consentsOf, decideConsent } from '../consents.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  api.get('/user/consents', (c) => ok(c, consentsOf(c.get('world'), userIdOf(c))))
  api.post('/user/consents', async (c) => {
    const refusal = decideConsent(c.get('world'), userIdOf(c), await c.req.json())
    return refusal ? refuse(c, refusal) : ok(c, consentsOf(c.get('world'), userIdOf(c)))
  })
}

export default routes
