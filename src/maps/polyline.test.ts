/*
 * Checks how encoded routes are decoded and how tracks are scaled into the default box of 100 with
 * a padding of 14, which leaves 72 for the longer side. The expected strings depend on both
 * defaults.
 */
import { expect, test } from 'vitest'
import { decodePolyline, decodePolylineLngLat, encodedPolylineToSvg, pathToSvgPolyline } from './polyline'

const first = [38.5, -120.2]
const second = [40.7, -120.95]

// A space is below `?` and ends the decoding; a latitude without its longitude is dropped.
test.each([
  ['_p~iF~ps|U_ulLnnqC', [first, second]],
  ['_p~iF~ps|U_ulLnnqC ', [first, second]],
  ['_p~iF~ps|U_ulL', [first]],
  ['_p~iF~ps|U _ulL', [first]],
  // The text ends within the last longitude; the part that was read counts.
  ['_p~iF~ps|U_ulLnnq', [first, [40.7, -120.29464]]],
  ['', []],
  [null, []],
])('the encoded text %j is decoded as far as it goes', (text, points) => {
  expect(decodePolyline(text)).toEqual(points)
  expect(decodePolylineLngLat(text)).toEqual(points.map(([latitude, longitude]) => [longitude, latitude]))
})

// At the pole the narrowing stops at 0.01, so 90 degrees of longitude count as 0.9 and still fill
// the 72.
test.each([
  [
    'along the equator',
    [
      [0, 0],
      [0, 1],
    ],
    '14.0,50.0 86.0,50.0',
    { x: 14, y: 50 },
    72,
  ],
  [
    'due north',
    [
      [30, 120],
      [31, 120],
    ],
    '50.0,86.0 50.0,14.0',
    { x: 50, y: 86 },
    72,
  ],
  [
    'that stays in one place',
    [
      [30, 120],
      [30, 120],
    ],
    '14.0,86.0 14.0,86.0',
    { x: 14, y: 86 },
    0,
  ],
  [
    'at the pole',
    [
      [90, 0],
      [90, 90],
    ],
    '14.0,50.0 86.0,50.0',
    { x: 14, y: 50 },
    72,
  ],
] as const)('a track %s is fitted into its box', (_, track, points, start, length) => {
  expect(pathToSvgPolyline(track.map(([north, east]) => [north, east]))).toEqual({ points, start, length })
})

test('an encoded route is drawn with north at the top', () => {
  // The height of 2.2 degrees fills 72; the width of 0.75, narrowed by cos 39.6°, becomes about
  // 18.9, and the diagonal of 74.4 is rounded up.
  expect(encodedPolylineToSvg('_p~iF~ps|U_ulLnnqC')).toEqual({
    points: '59.5,86.0 40.5,14.0',
    start: { x: 59.5, y: 86 },
    length: 75,
  })
  expect(encodedPolylineToSvg('_p~iF~ps|U')).toBeNull()
})
