import { expect, test } from 'vitest'
import { lapPaceSecPerKm, recordedLapSeconds } from './lap-pace'

test.each([
  [
    'by its timer',
    { totalDistanceMeters: 400, totalTimerTimeSeconds: 80, totalElapsedTimeSeconds: 95 },
    80,
    200,
  ],
  ['by another clock', { totalDistanceMeters: 400, reportedDurationSeconds: 80 }, 80, 200],
  [
    'with a timer that stood still',
    { totalDistanceMeters: 400, totalTimerTimeSeconds: 0, totalElapsedTimeSeconds: 300 },
    0,
    null,
  ],
  ['on the spot', { totalDistanceMeters: 0, totalTimerTimeSeconds: 60 }, 60, null],
  ['without a clock', { totalDistanceMeters: 400, totalTimerTimeSeconds: null }, null, null],
])('the time and pace of a lap %s', (_, lap, seconds, pace) => {
  expect(recordedLapSeconds(lap)).toBe(seconds)
  expect(lapPaceSecPerKm(lap)).toBe(pace)
})
