import { ok, type Routes } from '../responses.ts'
import { glanceAt } from '../figures/glance.ts'
import { personNamed } from '../people.ts'
import { drawPicture, pictureNames } from '../visuals/index.ts'

const routes: Routes = (api) => {
  /** GET /api/sample/visuals?person=veteran   the coach's pictures for a runner; `spec` is null without enough data */
  api.get('/sample/visuals', (c) => {
    const world = c.get('world')
    const person = personNamed(world, c.req.query('person') ?? 'veteran')
    if (!person) return c.notFound()
    const glance = glanceAt(world, person.id)
    return ok(
      c,
      pictureNames.map((name) => ({ name, spec: drawPicture(name, glance)?.result ?? null })),
    )
  })
}

export default routes
