import type { TeamSharing, TeamSharingLevel } from '../../src/lib/api/preferences.ts'
import { teamsOf } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'

/** How much of their training people share with a team, by user id and team id; `FULL` if they never chose */
const levels = worldPart('team-sharing-levels', () => new Map<string, TeamSharingLevel>())

const LEVELS: readonly unknown[] = ['FULL', 'MATCHED', 'NONE'] satisfies TeamSharingLevel[]
export const isSharingLevel = (value: unknown): value is TeamSharingLevel => LEVELS.includes(value)

export const sharingLevel = (world: World, userId: number, teamId: number): TeamSharingLevel =>
  levels(world).get(`${userId} ${teamId}`) ?? 'FULL'

export const setSharingLevel = (world: World, userId: number, teamId: number, level: TeamSharingLevel) =>
  void levels(world).set(`${userId} ${teamId}`, level)

export const trainingSharing = (world: World, userId: number): TeamSharing[] =>
  teamsOf(world, userId).map(({ id, name }) => ({
    teamId: id,
    teamName: name,
    level: sharingLevel(world, userId, id),
  }))
