import { createMiddleware } from 'hono/factory'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../answers.ts'
import { people, personCard } from '../people.ts'
import { userOf } from '../sessions.ts'
import { looksAfter } from '../teams/teams.ts'
import { ownTeam } from '../teams/caller.ts'
import { addTag, removeTag, tagsOf } from '../teams/participant-tags.ts'

/** Who belongs to a team, and who of them trains together */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}'

  api.get(`${path}/members`, (c) => {
    const team = ownTeam(c)
    if (!team) return refuse(c, 'member-not-in-team')
    const content = [...team.members].flatMap(([id, role]) => {
      const person = people(c.get('world')).get(id)
      return person ? [{ user: personCard(person), role, groupNickname: null }] : []
    })
    return ok(c, { content })
  })

  const tags = `${path}/participant-tags`
  const forKeepers = createMiddleware<ServiceEnv>(async (c, next) => {
    const team = ownTeam(c)
    return team && looksAfter(team, userOf(c)) ? next() : fail(c, 402, 'unauthorized')
  })
  api.use(tags, forKeepers)
  api.use(`${tags}/*`, forKeepers)
  api.get(tags, (c) => ok(c, tagsOf(c.get('world'), ownTeam(c)!.id)))
  api.post(tags, async (c) => {
    const tag = addTag(c.get('world'), ownTeam(c)!.id, await c.req.json())
    return typeof tag === 'string' ? refuse(c, tag) : ok(c, tag)
  })
  api.delete(`${tags}/:id{[0-9]+}`, (c) => {
    removeTag(c.get('world'), ownTeam(c)!.id, Number(c.req.param('id')))
    return ok(c)
  })
}

export default routes
