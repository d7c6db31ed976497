/*
 * Checks withoutEnds on straight lines of only two points, so that both cuts have to fall inside a
 * single segment.
 */
import { expect, test } from 'vitest'
import { decodePolyline } from '../../src/maps/polyline.ts'
import { encodePolyline } from '../runs/courses.ts'
import { withoutEnds } from './shown.ts'

test('200 metres are missing at both ends, also where the line has few points', () => {
  const metre = 1 / 111_320
  const line = encodePolyline([
    [0, 0],
    [0, 1000 * metre],
  ])
  const [[from], [to]] = decodePolyline(withoutEnds(line)) as [[number, number], [number, number]]
  expect([from / metre, to / metre].map((at) => Math.round(at / 10) * 10).sort((a, b) => a - b)).toEqual([
    200, 800,
  ])
  // The first cut leaves 190 of the 390 metres, fewer than the second has to hide, so nothing
  // remains.
  expect(
    withoutEnds(
      encodePolyline([
        [0, 0],
        [0, 390 * metre],
      ]),
    ),
  ).toBe('')
})
