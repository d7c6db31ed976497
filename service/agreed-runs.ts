import type { RunInvite } from '../src/lib/api/friends.ts'
import type { World } from './world.ts'

/**
 * Invitations between friends to run together. `routes/friends.ts` provides them, because `coach/` can't import from
 * `friends/`.
 */

type InvitesOf = (world: World, userId: number) => RunInvite[]
let invitesOf: InvitesOf = () => []

export const setAgreedRunsSource = (provided: InvitesOf) => {
  invitesOf = provided
}
/** Invitations for the future or the last 24 hours, the earliest first */
export const agreedRuns: InvitesOf = (world, userId) => invitesOf(world, userId)
