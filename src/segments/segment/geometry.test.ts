/*
 * Checks the track calculations on points along one meridian, where distances can be worked out by
 * hand.
 */
import { expect, test } from 'vitest'
import { haversineMeters } from '@/maps/distance'
import type { TrackPoint } from '@/maps/polyline'
import {
  cumulativeKmScaled,
  loopLengthKm,
  nearestPointDistanceKm,
  sliceTrackByKm,
  trackOverlapRatio,
} from './geometry'

/** In degrees of latitude */
const METRE = 1 / 111_195
const north = (...metres: number[]): TrackPoint[] => metres.map((one) => [30 + one * METRE, 117])

test('distances along a track are scaled to the length of the activity', () => {
  expect(haversineMeters([30, 117], [30.001, 117])).toBeCloseTo(111.2, 1)
  expect(cumulativeKmScaled(north(0, 500, 1000), 1.1).map((km) => km.toFixed(2))).toEqual([
    '0.00',
    '0.55',
    '1.10',
  ])
  // A total of 0 is ignored, and the measured length stays as it is.
  expect(cumulativeKmScaled(north(0, 500), 0)[1]).toBeCloseTo(0.5, 3)
  expect(cumulativeKmScaled(north(0), 5)).toEqual([0])
})

test('the first lap ends where the track comes back to its start after at least 300 m', () => {
  expect(loopLengthKm(north(0, 145, 5), 0.29)).toBeNull()
  // Back within reach of the start, but after only 100 + 45 + 140 = 285 metres.
  expect(loopLengthKm(north(0, 100, 145, 5))).toBeNull()
  // The lap ends at the first point within 40 metres of the start, at 770 metres, and not at the
  // exact return at 800.
  expect(loopLengthKm(north(0, 200, 400, 200, 30, 0))).toBe(0.77)
})

test('a short stretch hardly overlaps a long one of which it is a part', () => {
  const long = north(...Array.from({ length: 100 }, (_, index) => index * 50))
  const slice = sliceTrackByKm(long, null, 0, 0.45)
  expect(slice).toHaveLength(10)
  // The whole slice lies near the long track, but just 10 of the 100 long points lie near the
  // slice, and the smaller share counts.
  expect(trackOverlapRatio(slice, long)).toBe(0.1)
  expect(trackOverlapRatio(long, long)).toBe(1)
  expect(trackOverlapRatio([], long)).toBe(0)
  expect(sliceTrackByKm(long, null, 2, 1)).toEqual([])
  expect(nearestPointDistanceKm([30, 117], [])).toBe(Infinity)
})
