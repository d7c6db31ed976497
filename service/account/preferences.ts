/*
 * Stores each person's display settings per world. Reading falls back to an empty object, and a
 * change is merged into the stored settings and replaces them as a new object.
 */
import type { DisplayPreferences } from '../../src/lib/api/preferences.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** Everybody has confirmed the initial settings, except for the newcomer and new accounts. */
const displayPreferences = worldPart('display-preferences', (world) => {
  const settingsConfirmedAt = new Date(world.now().getTime() - 90 * 86_400_000).toISOString()
  const longStanding = Object.values(sampleId).filter((id) => id !== sampleId.newcomer)
  return new Map<number, DisplayPreferences>(longStanding.map((id) => [id, { settingsConfirmedAt }]))
})

export const preferencesOf = (world: World, userId: number): DisplayPreferences =>
  displayPreferences(world).get(userId) ?? {}

/** Null removes a setting. */
export function changePreferences(world: World, userId: number, changes: Record<string, unknown>) {
  // Changes come last, so they win over stored values, and nulls are dropped only after merging:
  // `{ a: 1, b: 2 }` changed by `{ b: null }` becomes `{ a: 1 }`.
  const merged = Object.entries({ ...preferencesOf(world, userId), ...changes })
  const preferences = Object.fromEntries(merged.filter(([, value]) => value !== null))
  displayPreferences(world).set(userId, preferences)
  return preferences
}
