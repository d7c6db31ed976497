/*
 * Resolves the team first on both routes through the same owner check, so a caller who isn't its
 * OWNER gets the same 402 for reading and for changing. The PUT then answers with the whole access
 * list as it stands after the change.
 */
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { userOf } from '../sessions.ts'
import { allowHealth, healthAccess } from '../sight/health-access.ts'
import { ownTeam } from '../teams/caller.ts'

/** Which admins see the injuries of a team: its captain decides. */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}/health-access'
  const teamLed = (c: ServiceContext) => {
    const team = ownTeam(c)
    return team?.members.get(userOf(c)) === 'OWNER' ? team : null
  }
  api.get(path, (c) => {
    const team = teamLed(c)
    return team ? ok(c, healthAccess(c.get('world'), team)) : fail(c, 402, 'unauthorized')
  })
  api.put(`${path}/:userId{[0-9]+}`, (c) => {
    const [team, userId, allowed] = [teamLed(c), Number(c.req.param('userId')), c.req.query('allowed')]
    if (!team) return fail(c, 402, 'unauthorized')
    // A missing or misspelt `allowed` is refused instead of counting as false. The target must
    // hold the ADMIN role in this very team.
    const isChoice = allowed === 'true' || allowed === 'false'
    if (!isChoice || team.members.get(userId) !== 'ADMIN') return refuse(c, 'invalid-request')
    allowHealth(c.get('world'), team, userId, allowed === 'true')
    return ok(c, healthAccess(c.get('world'), team))
  })
}

export default routes
