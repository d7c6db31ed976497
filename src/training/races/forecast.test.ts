/*
 * Checks race forecasts at, between and beyond the predicted distances, and when there is too
 * little to go on.
 */
import { expect, test } from 'vitest'
import { raceForecast } from './forecast'

const predictions = {
  race_predictions: {
    '5k': { time_s: 1155 },
    '10k': { time_s: 2410 },
    halfMarathon: { time_s: 5315 },
    marathon: { time_s: 11_091 },
  },
}

// 15 km lies between two predictions; 3 and 50 km extend the line through the nearest two. Two
// digits allow about half a percent.
test.each([
  [10, 2410],
  [42.195, 11_091],
  [15, 3691],
  [3, 671],
  [50, 13_300],
])('the forecast for %d km is about %d seconds', (km, seconds) => {
  expect(raceForecast(predictions, km)! / seconds).toBeCloseTo(1, 2)
})

test('there is no forecast without predictions, or for a race without a distance', () => {
  expect([
    raceForecast(null, 10),
    raceForecast({ racePredictions: {} }, 10),
    raceForecast(predictions, null),
  ]).toEqual([null, null, null])
})
