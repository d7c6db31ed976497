import type { RunInvite } from '../src/lib/api/friends.ts'
import type { World } from './world.ts'

/**
 * Invitations between friends to run together. Their routes provide them, so that rules lower down can ask for them.
 */

type InvitesOf = (world: World, userId: number) => RunInvite[]
let invitesOf: InvitesOf = () => []

export const provideAgreedRuns = (provided: InvitesOf) => {
  invitesOf = provided
}
/** Only invitations that are yet to come, the next first */
export const agreedRuns: InvitesOf = (world, userId) => invitesOf(world, userId)
