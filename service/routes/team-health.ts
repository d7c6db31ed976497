/*
 * Shows how a team's members are, lets the captain choose which admins may respond to injuries,
 * and serves the coach's analysis of one person. The team routes rely on membersOnly or
 * captainOnly running first, as they use ownTeam without a check. The analysis routes name a
 * person instead of a team and leave it to analysisOf and analyse what the caller gets.
 */
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { analyse, analysisOf } from '../figures/body-analysis.ts'
import { memberStatuses, teamInjuries } from '../body/team-health.ts'
import { people } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { captainOnly, membersOnly, ownTeam } from '../teams/team-access.ts'
import { managersOf, mayRespondToInjuries } from '../teams/teams.ts'

/** How a team's members are, and which of its admins may respond to their injuries */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}'
  api.get(`${path}/member-status`, membersOnly, (c) =>
    ok(c, memberStatuses(c.get('world'), ownTeam(c)!, userIdOf(c))),
  )
  api.get(`${path}/injuries`, membersOnly, (c) =>
    ok(c, teamInjuries(c.get('world'), ownTeam(c)!, userIdOf(c))),
  )

  // Also the reply to a change, so the captain gets the whole list as it now stands.
  const access = (c: ServiceContext) => {
    const team = ownTeam(c)!
    const managers = managersOf(c.get('world'), team)
    return ok(
      c,
      managers.map((manager) => ({ ...manager, allowed: mayRespondToInjuries(team, manager.userId) })),
    )
  }
  api.get(`${path}/health-access`, captainOnly, access)
  api.put(`${path}/health-access/:userId{[0-9]+}`, captainOnly, (c) => {
    const userId = Number(c.req.param('userId'))
    const { members: everybody, carers } = ownTeam(c)!
    const allowed = c.req.query('allowed')
    // Both words are spelt out so that a missing or mistyped value doesn't withdraw the
    // permission.
    if (allowed !== 'true' && allowed !== 'false') return refuse(c, 'invalid-request')
    // Anyone with another role, or outside the team, is refused before the set is touched.
    if (everybody.get(userId) !== 'ADMIN') return refuse(c, 'member-not-found')
    if (allowed === 'true') carers.add(userId)
    else carers.delete(userId)
    return access(c)
  })

  // ---- The coach's analysis ----

  const analysis = '/status/users/:id{[0-9]+}/analysis'
  const answer = (c: ServiceContext, read: typeof analysisOf) => {
    const [world, viewerId, userId] = [c.get('world'), userIdOf(c), Number(c.req.param('id'))]
    // An unknown person and one without an analysis for this caller get the same refusal.
    const found = people(world).has(userId) ? read(world, viewerId, userId) : null
    return found ? ok(c, found) : refuse(c, 'status-not-shared')
  }
  api.get(analysis, (c) => answer(c, analysisOf))
  api.post(analysis, (c) => {
    const [world, userId] = [c.get('world'), Number(c.req.param('id'))]
    // The caller's consent comes first. The runner's is looked at only if the caller can already
    // read an analysis of them.
    if (!hasAgreed(world, userIdOf(c), 'AI_DATA_PROCESSING')) return refuse(c, 'ai-consent-required')
    // Only people who may see a runner's status learn whether that runner agreed to the use of AI.
    if (analysisOf(world, userIdOf(c), userId) && !hasAgreed(world, userId, 'AI_DATA_PROCESSING'))
      return refuse(c, 'subject-ai-consent-required')
    return answer(c, analyse)
  })
}

export default routes
