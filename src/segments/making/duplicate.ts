import { trainingSegmentApi, type TrainingSegment } from '@/lib/api/segments'
import type { TrackPoint } from '@/maps/polyline'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { trackOverlapRatio } from '../segment/geometry'
import { drawnTrackOf, withSteps } from '../tracks'

export interface DuplicateSegment {
  segment: TrainingSegment
  /** How much of the two ways is the same, 0 to 1 */
  overlap: number
}

const AROUND_KM = 2
const SAME_WAY = 0.8
/** Three rounds are another race than one. */
const SAME_LENGTH = 0.75

/** Two boards on one stretch would part those who run it. Null also where nobody can tell. */
export async function findDuplicateSegment(
  way: readonly TrackPoint[],
  metres: number,
): Promise<DuplicateSegment | null> {
  const middle = way[Math.floor(way.length / 2)]
  if (!middle) return null
  const [latitude, longitude] = middle
  const around = await trainingSegmentApi
    .list(null, { latitude, longitude, radiusKm: AROUND_KM })
    .then(unwrapEnvelope)
    .catch(() => null)
  let found: DuplicateSegment | null = null
  for (const segment of around?.data ?? []) {
    const lengths = [metres, segment.distanceMeters]
    if (Math.min(...lengths) < SAME_LENGTH * Math.max(...lengths)) continue
    const overlap = trackOverlapRatio(way, withSteps(drawnTrackOf(segment.routePolyline).points))
    if (overlap >= SAME_WAY && overlap > (found?.overlap ?? 0)) found = { segment, overlap }
  }
  return found
}
