import { people } from '../people.ts'
import { looksAfter, type Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'

/** Admins whom their captain lets see no injuries, as "team admin" */
const refused = worldPart('health-access', () => new Set<string>())

export const mayReadHealth = (world: World, { id }: Team, userId: number): boolean =>
  !refused(world).has(`${id} ${userId}`)

export const allowHealth = (world: World, { id }: Team, userId: number, isAllowed: boolean) =>
  void refused(world)[isAllowed ? 'delete' : 'add'](`${id} ${userId}`)

/** Who looks after a team, and whether they see the injuries that members share with it */
export const healthAccess = (world: World, team: Team) =>
  [...team.members]
    .filter(([userId]) => looksAfter(team, userId))
    .map(([userId, role]) => ({
      userId,
      name: people(world).get(userId)?.nickname ?? '',
      role,
      allowed: mayReadHealth(world, team, userId),
    }))
