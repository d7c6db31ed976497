import type { InjurySharing } from '../../src/lib/api/injuries.ts'
import { sampleId } from '../people.ts'
import { managersOf, mayRespondToInjuries, teamsOf } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'

/** What people let their teams see of their health */
interface Sharing {
  /** Whether all teams see the summary */
  summary: boolean
  /** The teams that also see every night's values, as long as `summary` is on */
  nights: Set<number>
  /** The part of each team that sees the runner's injuries. If a team is missing, the runner hasn't chosen yet. */
  injuries: Map<number, 'TEAM' | 'ADMINS' | 'NONE'>
}

const everyones = worldPart('health-sharing', (world) => {
  // Empty if the runner is in no team any more
  const first = teamsOf(world, sampleId.runner)
    .slice(0, 1)
    .map(({ id }) => id)
  const open = (): Sharing => ({
    summary: true,
    nights: new Set(first),
    injuries: new Map(first.map((id) => [id, 'TEAM'])),
  })
  return new Map<number, Sharing>([
    [sampleId.runner, open()],
    [sampleId.member, open()],
    [sampleId.alexander, { summary: false, nights: new Set(), injuries: new Map() }],
  ])
})

export function sharingOf(world: World, userId: number): Sharing {
  const all = everyones(world)
  const own = all.get(userId) ?? { summary: true, nights: new Set(), injuries: new Map() }
  all.set(userId, own)
  return own
}

/** Otherwise somebody who rejoins the team would share as before, without being asked. */
export function endSharing(world: World, userId: number, teamId: number) {
  const { nights, injuries } = sharingOf(world, userId)
  nights.delete(teamId)
  injuries.delete(teamId)
}

export const nightSharing = (world: World, userId: number) => ({
  teams: teamsOf(world, userId).map(({ id, name }) => ({
    teamId: id,
    teamName: name,
    shared: sharingOf(world, userId).nights.has(id),
  })),
})

export const injurySharing = (world: World, userId: number): InjurySharing => ({
  teams: teamsOf(world, userId).map((team) => {
    const scope = sharingOf(world, userId).injuries.get(team.id)
    return {
      teamId: team.id,
      teamName: team.name,
      teammateCount: team.members.size - 1,
      viewers: managersOf(world, team)
        .filter((manager) => mayRespondToInjuries(team, manager.userId))
        .map(({ name, role }) => ({ name, role })),
      shared: scope === 'TEAM' || scope === 'ADMINS',
      scope: scope ?? null,
      needsAsk: !scope,
    }
  }),
})
