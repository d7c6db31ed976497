import type { RunInvite } from '../src/lib/api/friends.ts'
import type { World } from './world.ts'

/** Runs that friends have asked one another to. Their room tells of them; rooms below it ask here. */

type Telling = (world: World, userId: number) => RunInvite[]
let telling: Telling = () => []

export const provideAgreedRuns = (teller: Telling) => {
  telling = teller
}
/** Whatever is yet to come, the next first */
export const agreedRuns: Telling = (world, userId) => telling(world, userId)
