import { consentsOf, decideConsent } from '../consents.ts'
import { ok, refuse, type Routes } from '../answers.ts'
import { userOf } from '../sessions.ts'

const routes: Routes = (api) => {
  api.get('/user/consents', (c) => ok(c, consentsOf(c.get('world'), userOf(c))))
  api.post('/user/consents', async (c) => {
    const refusal = decideConsent(c.get('world'), userOf(c), await c.req.json())
    return refusal ? refuse(c, refusal) : ok(c, consentsOf(c.get('world'), userOf(c)))
  })
}

export default routes
