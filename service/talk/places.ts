/*
 * Looks up meeting places by id and turns their spots on the city map into coordinates for a chat
 * message; an unknown id gives null.
 */
import type { ChatLocation } from '../../src/lib/api/talk.ts'
import samples from '../data/places.json'
import { spotToPoint, toPosition, type Spot } from '../runs/city.ts'

/** Meeting places, by the ids that the sample messages use */

const places: Readonly<Record<string, { name: string; spot: number[]; note: string }>> = samples

export const placeName = (id: string | undefined): string | null => (id && places[id]?.name) || null

export function chatLocationOf(id: string): ChatLocation | null {
  const known = places[id]
  if (!known) return null
  // `toPosition` returns the longitude first, so swapping these names would misplace the point.
  const [longitude, latitude] = toPosition(spotToPoint(known.spot as unknown as Spot))
  return { name: known.name, address: known.note, latitude, longitude }
}
