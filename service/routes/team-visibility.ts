/*
 * Lets the caller read and set how much of their training each team sees, and switch the sharing
 * of single curves on or off in their athlete profile. Both changes are checked in full before
 * anything is stored.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { profileOf, storeProfile } from '../profile/athlete-profile.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { isSharingLevel, setSharingLevel, trainingSharing } from '../visibility/training-sharing.ts'

/**
 * The only profile fields the patch route accepts; any other name makes it refuse the request.
 */
const CURVES = ['shareFitnessWithTeam', 'shareStaminaWithTeam', 'shareBestEffortsWithTeam']

/** What the caller lets teammates see of their training */
const routes: Routes = (api) => {
  api.get('/user/team-sharing', (c) => ok(c, { teams: trainingSharing(c.get('world'), userIdOf(c)) }))
  api.put('/user/team-sharing/:teamId{[0-9]+}', async (c) => {
    const { level } = await c.req.json()
    const world = c.get('world')
    const teamId = Number(c.req.param('teamId'))
    if (!isSharingLevel(level)) return refuse(c, 'invalid-request')
    // The caller's own sharing list doubles as the membership check, so a level can't be set for a
    // team missing from it.
    if (!trainingSharing(world, userIdOf(c)).some((team) => team.teamId === teamId))
      return refuse(c, 'member-not-in-team')
    setSharingLevel(world, userIdOf(c), teamId, level)
    return ok(c, { level })
  })

  api.patch('/ai/athlete-profile', async (c) => {
    const changes: unknown = await c.req.json()
    const isKnown = ([field, value]: [string, unknown]) =>
      CURVES.includes(field) && typeof value === 'boolean'
    // One unknown field or a value that isn't a boolean, such as the text "true", refuses the
    // whole patch. An empty record passes and stores the profile as it was.
    if (!isRecord(changes) || !Object.entries(changes).every(isKnown)) return refuse(c, 'invalid-request')
    // The changes are laid over the present profile, so switches that weren't sent keep their
    // values.
    const profile = { ...profileOf(c.get('world'), userIdOf(c)), ...changes }
    return ok(c, storeProfile(c.get('world'), userIdOf(c), profile))
  })
}

export default routes
