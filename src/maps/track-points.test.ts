/*
 * Checks which samples of a recorded track count as positions, and what is derived from them:
 * sections of the line, its two ends and a small drawing. Points are written with the longitude
 * first, except in the activity samples, which name both values.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem } from '@/lib/api/records'
import { activityRoutePoints, trackPoint, trackSliceCoordinates, trackStartEnd } from './track-points'

const NONE = [Number.NaN, Number.NaN]

function trackOf(...points: number[][]) {
  return {
    longitude: Float64Array.from(points, ([longitude]) => longitude!),
    latitude: Float64Array.from(points, ([, latitude]) => latitude!),
  }
}

test('a section of the track leaves out gaps and repeated positions', () => {
  // A repeated position is compared with the last one kept, so the second [120, 30] is dropped
  // although a gap lies between them.
  const track = trackOf([120, 30], NONE, [120, 30], [121, 30], [0, 0], [121, 31], [121, 31])
  expect(trackSliceCoordinates(track, { from: 0, to: 5 })).toEqual([
    [120, 30],
    [121, 30],
    [121, 31],
  ])
  // The end is limited to the last sample, index 6.
  expect(trackSliceCoordinates(track, { from: 3, to: 99 })).toEqual([
    [121, 30],
    [121, 31],
  ])
  // One distinct position is left, which makes no line.
  expect(trackSliceCoordinates(track, { from: 0, to: 2 })).toEqual([])
  expect(trackSliceCoordinates(track, null)).toEqual([])
  // In order: a gap, a known position, the 0, 0 of a missing fix, and an index past the end.
  expect([1, 3, 4, 7].map((index) => trackPoint(track, index))).toEqual([null, [121, 30], null, null])
})

test.each([
  ['a route with gaps at both ends', [NONE, [120, 30], [121, 30], NONE], [120, 30], [121, 30]],
  [
    'a closed loop',
    [
      [120, 30],
      [121, 30],
      [120, 30],
    ],
    null,
    null,
  ],
  ['a single position', [NONE, [120, 30]], null, null],
  ['no known positions', [NONE, NONE], null, null],
  ['no samples', [], null, null],
])('%s: the start and end are only returned if they differ', (_, points, start, end) => {
  expect(trackStartEnd(trackOf(...points))).toEqual({ start, end })
})

test('a route without a polyline is drawn from its samples', () => {
  const samples = Array.from({ length: 1200 }, (_, index) => ({
    positionLatitude: 30,
    positionLongitude: 120 + index / 1e4,
  }))
  const activity = (routePolyline: string | null, data: object[]) =>
    ({ trainResult: { id: 1, userId: 1, date: '', data }, summary: { routePolyline } }) as TrainResultItem
  const drawn = activityRoutePoints(
    activity(null, [{ positionLatitude: 0, positionLongitude: 0 }, ...samples]),
  )
  // The sample at 0, 0 is removed before thinning. For 1200 points and a limit of 500 the step is
  // 3, which keeps 400 points, and the last one is added.
  expect(drawn?.split(' ')).toHaveLength(401)
  expect(drawn).toMatch(/^14\.0,50\.0 .* 86\.0,50\.0$/)
  // The polyline takes precedence over the samples if it can be drawn.
  expect(activityRoutePoints(activity('_p~iF~ps|U_ulLnnqC', samples))).toBe('59.5,86.0 40.5,14.0')
  expect(activityRoutePoints(activity(null, []))).toBeNull()
})
