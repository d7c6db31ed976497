import type { TrackPoint } from './polyline'

/** Distances on the earth */

const EARTH_METRES = 6_371_008.8
const radians = (degrees: number) => (degrees * Math.PI) / 180

/** From north to south; from east to west it is this times the cosine of the latitude. */
export const METRES_PER_DEGREE = radians(EARTH_METRES)

export function haversineMeters(
  [fromLatitude, fromLongitude]: TrackPoint,
  [latitude, longitude]: TrackPoint,
) {
  const h =
    Math.sin(radians(latitude - fromLatitude) / 2) ** 2 +
    Math.cos(radians(fromLatitude)) *
      Math.cos(radians(latitude)) *
      Math.sin(radians(longitude - fromLongitude) / 2) ** 2
  return EARTH_METRES * 2 * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h))
}
