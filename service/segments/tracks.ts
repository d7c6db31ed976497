/*
 * Turns one attempt at a segment into what is needed to draw it over the segment: the samples
 * between the two ends of its pass, thinned and encoded, plus the share of them that ran close to
 * the segment's points.
 */
import type { AttemptTrack } from '../../src/lib/api/segments.ts'
import { encodePolyline } from '../runs/courses.ts'
import { toPoint, type Position } from '../runs/city.ts'
import { samplesOf } from '../runs/samples.ts'
import type { Effort } from './efforts.ts'
import { distanceBetween } from './paths.ts'
import type { Segment } from './segments.ts'

/** How one attempt followed the segment, without the rest of the run */

const BESIDE = 15
const MAX_POINTS = 200

export function attemptTrack(segment: Segment, { run, millis }: Effort): AttemptTrack {
  const { outing, pass } = run!
  const within = samplesOf(outing).flatMap(({ distance, positionLatitude, positionLongitude }): Position[] =>
    positionLatitude && positionLongitude && distance! >= pass.from && distance! <= pass.to
      ? [[positionLongitude, positionLatitude]]
      : [],
  )
  // With 450 samples every third is kept, 150 in all, and the last one joins them so that the line
  // reaches the end of the pass. Without samples the step is 0, but the filter then has nothing to
  // test.
  const every = Math.ceil(within.length / MAX_POINTS)
  const track = within.filter((_, place) => place % every === 0 || place === within.length - 1)
  const { points } = segment.way
  const beside = track.filter((position) => {
    const place = toPoint(position)
    return points.some((point) => distanceBetween(point, place) <= BESIDE)
  })
  return {
    segmentPolyline: segment.polyline,
    attemptPolyline: track.length > 1 ? encodePolyline(track) : null,
    matchQuality: track.length ? beside.length / track.length : 0,
    elapsedMillis: millis,
  }
}
