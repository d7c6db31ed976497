import type { TrainResultItem } from '@/lib/api/records'
import type { LngLatPoint } from './coordinates'
import { encodedPolylineToSvg, pathToSvgPolyline, thinnedEvenly, type TrackPoint } from './polyline'

/** The position columns of an activity's samples. A sample without a known position has NaN in both. */
export interface TrackPositions {
  longitude: ArrayLike<number>
  latitude: ArrayLike<number>
  /** The indexes of the samples that define the line, in order; all other positions are within two metres of it. */
  route?: ArrayLike<number>
}

/** Some devices report 0, 0 without a GPS fix. */
export const isPosition = (latitude: number | null | undefined, longitude: number | null | undefined) =>
  Math.abs(latitude ?? Number.NaN) <= 90 &&
  Math.abs(longitude ?? Number.NaN) <= 180 &&
  (latitude !== 0 || longitude !== 0)

export function trackPoint({ longitude, latitude }: TrackPositions, index: number): LngLatPoint | null {
  const point: LngLatPoint = [longitude[index]!, latitude[index]!]
  return isPosition(point[1], point[0]) ? point : null
}

const isSamePoint = (one: LngLatPoint, other: LngLatPoint) => one[0] === other[0] && one[1] === other[1]

/** The line between two samples, including both; empty without a `span`, or if the line has no length */
export function trackSliceCoordinates(
  track: TrackPositions,
  span: { from: number; to: number } | null | undefined,
): LngLatPoint[] {
  if (!span) return []
  const line: LngLatPoint[] = []
  const add = (index: number) => {
    const point = trackPoint(track, index)
    if (point && !(line.length && isSamePoint(line.at(-1)!, point))) line.push(point)
  }
  const from = Math.max(0, span.from)
  const last = Math.min(span.to, track.longitude.length - 1)
  const { route } = track
  if (route) {
    add(from)
    for (let place = 0; place < route.length && route[place]! < last; place++) {
      if (route[place]! > from) add(route[place]!)
    }
    add(last)
  } else for (let index = from; index <= last; index++) add(index)
  return line.length < 2 ? [] : line
}

/** The first and last known positions of a track; both null if they are the same, or if none is known */
export function trackStartEnd(track: TrackPositions): { start: LngLatPoint | null; end: LngLatPoint | null } {
  let from = 0
  let to = track.longitude.length - 1
  while (from <= to && !trackPoint(track, from)) from++
  while (to > from && !trackPoint(track, to)) to--
  const start = trackPoint(track, from)
  const end = trackPoint(track, to)
  return start && end && !isSamePoint(start, end) ? { start, end } : { start: null, end: null }
}

const MAX_OUTLINE_POINTS = 500

/** The points of an activity's route in a box of 100, for small drawings; null if there is no line to draw */
export function activityRoutePoints({ summary, trainResult }: TrainResultItem): string | null {
  const drawn = encodedPolylineToSvg(summary?.routePolyline)
  if (drawn?.length) return drawn.points
  const positions = (trainResult.data ?? [])
    .filter((sample) => isPosition(sample.positionLatitude, sample.positionLongitude))
    .map((sample): TrackPoint => [sample.positionLatitude!, sample.positionLongitude!])
  const fitted = pathToSvgPolyline(thinnedEvenly(positions, MAX_OUTLINE_POINTS))
  return fitted?.length ? fitted.points : null
}
