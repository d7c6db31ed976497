import { ok, type Routes } from '../answers.ts'
import { segmentsFor } from '../segments.ts'

const routes: Routes = (api) => {
  api.get('/segments', (c) => ok(c, segmentsFor(Number(c.req.query('teamId')) || null)))
}

export default routes
