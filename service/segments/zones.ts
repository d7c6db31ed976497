/*
 * Keeps each person's privacy zones in the world, answers whether a place lies in one of them, and
 * proposes new ones from where activities began. Adding and removing store a fresh list per
 * person, and the ids come from one counter for the whole world. Suggestions go through the same
 * zone check, so a place disappears from them once a zone covers it.
 */
import type { PrivacyZone, PrivacyZoneSuggestion } from '../../src/lib/api/segments.ts'
import { finiteNumberOrNull, trimmedText } from '../../src/lib/checks.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { toPoint, toPosition, type Point } from '../runs/city.ts'
import { dayOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { trackOf } from './passes.ts'
import { distanceBetween } from './paths.ts'

/** Privacy zones, such as around one's home: no new segment from their owner's activities begins or ends in them. */

const zones = worldPart('privacy-zones', () => ({ byPerson: new Map<number, PrivacyZone[]>(), nextId: 1 }))

export const privacyZonesOf = (world: World, userId: number): PrivacyZone[] =>
  zones(world).byPerson.get(userId) ?? []

const centreOf = ({ longitude, latitude }: Pick<PrivacyZone, 'longitude' | 'latitude'>) =>
  toPoint([longitude, latitude])

/**
 * The edge belongs to the zone: a place exactly 300 metres from the centre of a 300 metre zone is
 * inside.
 */
export const isInPrivacyZone = (world: World, userId: number, place: Point): boolean =>
  privacyZonesOf(world, userId).some((zone) => distanceBetween(centreOf(zone), place) <= zone.radiusMeters)

const MAX = 3
const RADII = [300, 500, 1000]
const LONGEST_LABEL = 20

/** Returns an error code if the zone can't be added, else null. */
export function addPrivacyZone(world: World, userId: number, wish: Record<string, unknown>): string | null {
  const own = privacyZonesOf(world, userId)
  const [latitude, longitude] = [finiteNumberOrNull(wish.latitude), finiteNumberOrNull(wish.longitude)]
  const radiusMeters = Number(wish.radiusMeters)
  // A missing radius becomes NaN, which is not in the list, while the text "500" passes as 500.
  // This check precedes the limit, so a bad wish is reported as invalid even when the person
  // already has three zones.
  if (latitude === null || longitude === null || !RADII.includes(radiusMeters)) return 'privacy-zone-invalid'
  if (own.length >= MAX) return 'privacy-zone-limit'
  // A label that is empty after trimming is stored as null.
  const label = trimmedText(wish.label).slice(0, LONGEST_LABEL) || null
  const zone = { id: zones(world).nextId++, latitude, longitude, radiusMeters, label }
  zones(world).byPerson.set(userId, [...own, zone])
  return null
}

/**
 * Only this person's list is searched, so an id that belongs to somebody else removes nothing.
 */
export const removePrivacyZone = (world: World, userId: number, id: number) =>
  void zones(world).byPerson.set(
    userId,
    privacyZonesOf(world, userId).filter((zone) => zone.id !== id),
  )

// ---- Suggestions ----

const NEIGHBOURHOOD = 150
const OFTEN = 3
const MAX_SUGGESTIONS = 6

/** Where activities of the last year often started, except in existing zones */
export function suggestPrivacyZones(world: World, userId: number): PrivacyZoneSuggestion[] {
  const since = shiftDateKey(todayOf(world, userId), -365)
  const starts: { place: Point; count: number }[] = []
  for (const activity of diaryOf(world, userId).activities) {
    const place = dayOf(activity) >= since && activity.outings[0] && trackOf(activity.outings[0])?.points[0]
    if (!place) continue
    // The first start found stays the centre of its group. With starts in a line at 0, 100 and 200
    // metres, the second joins the first, but the third is 200 metres from it and opens a new
    // group.
    const known = starts.find((start) => distanceBetween(start.place, place) <= NEIGHBOURHOOD)
    if (known) known.count++
    else starts.push({ place, count: 1 })
  }
  // Covered places are dropped before the cut to six, so they take no room from others.
  return starts
    .filter(({ place, count }) => count >= OFTEN && !isInPrivacyZone(world, userId, place))
    .sort((one, other) => other.count - one.count)
    .slice(0, MAX_SUGGESTIONS)
    .map(({ place, count }) => {
      const [longitude, latitude] = toPosition(place)
      return { latitude, longitude, starts: count }
    })
}
