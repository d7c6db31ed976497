import type { TeamSharing, TeamSharingLevel } from '../../src/lib/api/preferences.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { requireUser, userOf } from '../sessions.ts'
import { teamsOf } from '../teams.ts'
import { keepProfile, profileOf } from '../training/athlete-profile.ts'
import { worldPart } from '../world.ts'

/** By person's and team's id, where somebody ever chose */
const levels = worldPart('team-sharing-levels', () => new Map<string, TeamSharingLevel>())
const LEVELS: readonly unknown[] = ['FULL', 'MATCHED', 'NONE'] satisfies TeamSharingLevel[]
const CURVES = ['shareFitnessWithTeam', 'shareStaminaWithTeam', 'shareBestEffortsWithTeam']

/** What teammates see of the caller's training. */
const routes: Routes = (api) => {
  const sharingOf = (c: ServiceContext): TeamSharing[] =>
    teamsOf(c.get('world'), userOf(c)).map(({ id, name }) => ({
      teamId: id,
      teamName: name,
      level: levels(c.get('world')).get(`${userOf(c)} ${id}`) ?? 'FULL',
    }))

  api.get('/user/team-sharing', requireUser, (c) => ok(c, { teams: sharingOf(c) }))
  api.put('/user/team-sharing/:teamId{[0-9]+}', requireUser, async (c) => {
    const { level } = await c.req.json()
    const teamId = Number(c.req.param('teamId'))
    if (!LEVELS.includes(level)) return refuse(c, 'invalid-request')
    if (!sharingOf(c).some((team) => team.teamId === teamId)) return refuse(c, 'member-not-in-team')
    levels(c.get('world')).set(`${userOf(c)} ${teamId}`, level)
    return ok(c, { level })
  })

  api.patch('/ai/athlete-profile', requireUser, async (c) => {
    const changes: unknown = await c.req.json()
    const isKnown = ([field, value]: [string, unknown]) =>
      CURVES.includes(field) && typeof value === 'boolean'
    if (!isRecord(changes) || !Object.entries(changes).every(isKnown)) return refuse(c, 'invalid-request')
    const profile = { ...profileOf(c.get('world'), userOf(c)), ...changes }
    return ok(c, keepProfile(c.get('world'), userOf(c), profile))
  })
}

export default routes
