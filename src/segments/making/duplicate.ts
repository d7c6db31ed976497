import { trainingSegmentApi, type TrainingSegment } from '@/lib/api/segments'
import type { TrackPoint } from '@/maps/polyline'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { trackOverlapRatio } from '../segment/geometry'
import { drawnTrackOf, interpolateTrack } from '../tracks'

export interface DuplicateSegment {
  segment: TrainingSegment
  /** Which share of the two routes is the same, 0 to 1 */
  overlap: number
}

const AROUND_KM = 2
const SAME_ROUTE = 0.8
/** Three laps aren't the same segment as one. */
const SAME_LENGTH = 0.75

/**
 * Looks for a segment on the same stretch, because two boards would divide its runners. Null if none is found, or if
 * the segments can't be read.
 */
export async function findDuplicateSegment(
  track: readonly TrackPoint[],
  metres: number,
): Promise<DuplicateSegment | null> {
  const middle = track[Math.floor(track.length / 2)]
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
    const overlap = trackOverlapRatio(track, interpolateTrack(drawnTrackOf(segment.routePolyline).points))
    if (overlap >= SAME_ROUTE && overlap > (found?.overlap ?? 0)) found = { segment, overlap }
  }
  return found
}
