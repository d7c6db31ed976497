import { randomInt } from 'node:crypto'
import { ok, type Routes } from '../responses.ts'
import { managersOnly, ownTeam } from '../teams/team-access.ts'
import { worldPart } from '../world.ts'

const CODE_VALID_FOR = 10 * 60_000

/** In how many QQ groups each team has authorised the bot; team 501 begins with one. */
const groupsReading = worldPart('team-qq-groups', () => new Map([[501, 1]]))

const routes: Routes = (api) => {
  const path = '/teams/:teamId{[0-9]+}/qq-bot'
  api.get(path, managersOnly, (c) =>
    ok(c, { activeAuthorizationCount: groupsReading(c.get('world')).get(ownTeam(c)!.id) ?? 0 }),
  )
  // Nothing in the sample world redeems this code, so it isn't stored.
  api.post(`${path}/binding-codes`, managersOnly, (c) => {
    const code = String(randomInt(10_000_000, 100_000_000))
    const expiresAt = new Date(c.get('world').now().getTime() + CODE_VALID_FOR).toISOString()
    return ok(c, { code, bindCommand: `@Orv教练 绑定团队 ${code}`, expiresAt })
  })
  api.delete(`${path}/authorizations`, managersOnly, (c) => {
    groupsReading(c.get('world')).delete(ownTeam(c)!.id)
    return ok(c)
  })
}

export default routes
