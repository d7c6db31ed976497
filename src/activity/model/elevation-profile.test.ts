/*
 * Elevations lie at 300, 400, 500 and 1000 metres. Four bins leave the first empty and drop it,
 * eight are exactly half filled, and ten fall short with four filled.
 */
import { expect, test } from 'vitest'
import { elevationProfileBins } from './elevation-profile'
import { trackOfSamples } from '../test-tracks'

test('elevations are averaged over equal distances, and gaps are filled with the elevation before them', () => {
  const track = trackOfSamples([0, 0], [1, 300, 10], [2, 400, 20], [3, 500, 30], [4, 1000, 5])
  expect(elevationProfileBins(track, 4)).toEqual([15, 30, 5])
  expect(elevationProfileBins(track, 8)).toEqual([10, 20, 30, 30, 30, 5])
  expect(elevationProfileBins(track, 10)).toEqual([])
  expect(elevationProfileBins(trackOfSamples([0, null, 10], [1, null, 20]))).toEqual([])
})
