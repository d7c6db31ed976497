/*
 * Computes the outline of a privacy zone as points for the map, and writes its radius as text.
 */
import { METRES_PER_DEGREE } from '@/maps/distance'
import type { TrackPoint } from '@/maps/polyline'

const CORNERS = 48

export interface Circle {
  latitude: number
  longitude: number
  radiusMeters: number
}

/** A closed line: the last point repeats the first. */
export function privacyZoneCircle({ latitude, longitude, radiusMeters }: Circle): TrackPoint[] {
  const north = radiusMeters / METRES_PER_DEGREE
  // A degree of longitude shrinks towards the poles: at 60° the cosine is 0.5, so the circle needs
  // twice as many degrees eastwards.
  const east = north / Math.cos((latitude * Math.PI) / 180)
  return Array.from({ length: CORNERS + 1 }, (_, corner) => {
    const angle = (corner / CORNERS) * 2 * Math.PI
    return [latitude + north * Math.sin(angle), longitude + east * Math.cos(angle)]
  })
}

export const radiusText = (metres: number) => (metres >= 1000 ? `${metres / 1000} 公里` : `${metres} 米`)
