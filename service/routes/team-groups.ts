/*
 * Lets members read a team's training groups and managers change them. Each successful request
 * ends in the same answer, the groups as the caller may see them, so a client can replace its list
 * after a change. The writes share one wrapper that reads the body, runs the change and turns a
 * fault into a refusal.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { managersOnly, membersOnly, ownTeam } from '../teams/team-access.ts'
import {
  assignToGroup,
  createGroup,
  removeGroup,
  renameGroup,
  setGroupsVisible,
  visibleGroups,
} from '../teams/training-groups.ts'
import type { Team } from '../teams/teams.ts'
import type { World } from '../world.ts'

/** A team's training groups */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}/training-groups'
  const answer = (c: ServiceContext) => ok(c, visibleGroups(c.get('world'), ownTeam(c)!, userIdOf(c)))
  api.get(path, membersOnly, answer)

  type Change = (world: World, team: Team, input: Record<string, unknown>, groupId: number) => string | null
  // An empty body is read as null and, like anything that isn't a record, becomes {}. The fields
  // stay unknown, so each change has to check its own input. On paths without a group, groupId is
  // NaN and goes unused.
  const change = (make: Change) => async (c: ServiceContext) => {
    const input: unknown = JSON.parse((await c.req.text()) || 'null')
    const groupId = Number(c.req.param('groupId'))
    const fault = make(c.get('world'), ownTeam(c)!, isRecord(input) ? input : {}, groupId)
    return fault ? refuse(c, fault) : answer(c)
  }
  api.post(
    path,
    managersOnly,
    change((world, team, { name, userIds }) => createGroup(world, team, name, userIds)),
  )
  // The group is named in the body here, not in the path.
  api.put(
    `${path}/assignment`,
    managersOnly,
    change((world, team, { groupId, userIds }) => assignToGroup(world, team, groupId, userIds)),
  )
  api.put(
    `${path}/visibility`,
    managersOnly,
    change((world, team, { visibleToMembers }) => setGroupsVisible(world, team, visibleToMembers)),
  )
  const single = `${path}/:groupId{[0-9]+}`
  api.put(
    single,
    managersOnly,
    change((world, team, { name }, groupId) => renameGroup(world, team, groupId, name)),
  )
  api.delete(
    single,
    managersOnly,
    change((world, team, _, groupId) => removeGroup(world, team, groupId)),
  )
}

export default routes
