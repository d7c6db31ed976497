import type { Reader } from '../library/own/uploads.ts'
import type { World } from '../world.ts'
import { teamsOf } from './teams.ts'

/** Through whom somebody sees others' books: who leaves a team sees nothing more of it. */
export const readerOf = (world: World, userId: number): Reader => ({ userId, teams: teamsOf(world, userId) })
