import type { TeamPaceDefault } from '../../src/lib/api/team-schedule.ts'
import { isRecord, listOrEmpty } from '../../src/lib/checks.ts'
import { worldPart, type World } from '../world.ts'

/** Each team's usual pace in a zone: that of the last session for which somebody chose one */
const usual = worldPart('team-paces', () => new Map<string, { fast: number; slow: number }>())
const keyOf = (teamId: number, zone: string) => `${teamId} ${zone}`

export const usualPace = (world: World, teamId: number, zone: string) =>
  usual(world).get(keyOf(teamId, zone)) ?? { fast: null, slow: null }

export function saveUsualPaces(world: World, teamId: number, written: unknown) {
  for (const pace of listOrEmpty(written)) {
    const { zone, fast, slow } = (isRecord(pace) ? pace : {}) as Partial<TeamPaceDefault>
    if (zone && fast && slow) usual(world).set(keyOf(teamId, zone), { fast, slow })
  }
}
