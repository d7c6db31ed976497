/*
 * Checks the distance between kilometre markers and which of them appear on a route.
 */
import { expect, test } from 'vitest'
import { kmMarkerStep, routeKmMarkers } from './route-markers'
import { trackOfSamples } from '../test-tracks'

test.each([
  [24, 1],
  [25, 5],
  [42.195, 5],
  [130, 10],
  [1200, 50],
  [1300, 100],
])('%d km have a marker every %d km', (total, step) => {
  expect(kmMarkerStep(total)).toBe(step)
})

/**
 * Samples lie 100 m apart; those strictly inside the gap are left out, and the default gap removes
 * none.
 */
const labelsOf = (km: number, gap: [number, number] = [0, 0]) => {
  const metres = Array.from({ length: km * 10 + 1 }, (_, index) => index * 100)
  const recorded = metres.filter((metre) => metre <= gap[0] || metre >= gap[1])
  const markers = routeKmMarkers(
    trackOfSamples(...recorded.map((metre): [number, number] => [metre / 3, metre])),
  )
  expect(markers.slice(0, 2).map(({ kind }) => kind)).toEqual(['start', 'end'])
  return markers.slice(2).map(({ label }) => label)
}

test('kilometres are marked along the route, at most one for a gap, and none close to the finish', () => {
  // Marker 10 would be only 300 m before the finish. In the last route 5 stays, at exactly 500 m,
  // and the first sample after the gap, at 3200 m, gets only 3.
  expect(labelsOf(10.3)).toEqual(['1', '2', '3', '4', '5', '6', '7', '8', '9'])
  expect(labelsOf(42.2)).toEqual(['5', '10', '15', '20', '25', '30', '35', '40'])
  expect(labelsOf(5.5, [700, 3200])).toEqual(['3', '4', '5'])
  expect(routeKmMarkers(trackOfSamples([0, 0]))).toEqual([])
})
