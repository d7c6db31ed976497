import type { Reader } from '../library/own/uploads.ts'
import type { World } from '../world.ts'
import { teamsOf } from './teams.ts'

/**
 * The teams through which somebody may read uploaded books. They are looked up each time, so that former members lose
 * access.
 */
export const readerOf = (world: World, userId: number): Reader => ({ userId, teams: teamsOf(world, userId) })
