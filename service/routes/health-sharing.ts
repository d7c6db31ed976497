/*
 * Reads and changes the caller's sharing choices: a summary flag that isn't tied to a team, plus
 * nights and injuries for each team. The handlers change the object from `sharingOf` in place.
 * Both team routes go through `decide`, which validates, applies the change and then answers with
 * the state read afresh.
 */
import type { Context } from 'hono'
import { ok, refuse, type Routes, type ServiceEnv } from '../responses.ts'
import { injurySharing, nightSharing, sharingOf } from '../visibility/health-sharing.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { teamsOf } from '../teams/teams.ts'

type OfTeam = Context<ServiceEnv, '/:teamId'>

/** What the caller shares about their body, and with whom */
const routes: Routes = (api) => {
  api.get('/user/member-status-sharing', (c) =>
    ok(c, { memberStatusShared: sharingOf(c.get('world'), userIdOf(c)).summary }),
  )
  api.put('/user/member-status-sharing', async (c) => {
    const { memberStatusShared } = await c.req.json()
    // Without the type check, the text "false" would be stored and count as true.
    if (typeof memberStatusShared !== 'boolean') return refuse(c, 'invalid-request')
    sharingOf(c.get('world'), userIdOf(c)).summary = memberStatusShared
    return ok(c, { memberStatusShared })
  })

  /** Stores whether the runner shares nights or injuries with one of their teams, as `?shared=` says. */
  const decide =
    (change: (c: OfTeam, teamId: number, isShared: boolean) => unknown, answer: typeof nightSharing) =>
    (c: OfTeam) => {
      const teamId = Number(c.req.param('teamId'))
      const shared = c.req.query('shared')
      if (shared !== 'true' && shared !== 'false') return refuse(c, 'invalid-request')
      // Nothing is stored until the team has been found among the caller's own, so an unknown team
      // id is refused here too.
      if (!teamsOf(c.get('world'), userIdOf(c)).some(({ id }) => id === teamId))
        return refuse(c, 'member-not-in-team')
      change(c, teamId, shared === 'true')
      return ok(c, answer(c.get('world'), userIdOf(c)))
    }

  api.get('/user/raw-recovery-sharing', (c) => ok(c, nightSharing(c.get('world'), userIdOf(c))))
  api.put(
    '/team/:teamId{[0-9]+}/raw-recovery-sharing',
    decide((c, teamId, isShared) => {
      const { nights } = sharingOf(c.get('world'), userIdOf(c))
      return isShared ? nights.add(teamId) : nights.delete(teamId)
    }, nightSharing),
  )

  api.get('/injuries/sharing', (c) => ok(c, injurySharing(c.get('world'), userIdOf(c))))
  api.put(
    '/team/:teamId{[0-9]+}/health-sharing',
    decide((c, teamId, isShared) => {
      // A missing or unknown scope becomes TEAM. Withdrawing stores NONE instead of deleting the
      // entry, so the decision itself stays on record.
      const scope = c.req.query('scope') === 'ADMINS' ? 'ADMINS' : 'TEAM'
      sharingOf(c.get('world'), userIdOf(c)).injuries.set(teamId, isShared ? scope : 'NONE')
    }, injurySharing),
  )
}

export default routes
