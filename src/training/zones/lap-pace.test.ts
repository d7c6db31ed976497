/*
 * Checks a lap's duration and pace together, one lap per row. For 400 m in 80 s the pace is 80 *
 * 1000 / 400 = 200 seconds per kilometre. A timer at 0 must not give way to the elapsed time, and
 * then leaves the pace null.
 */
import { expect, test } from 'vitest'
import { lapPaceSecPerKm, recordedLapSeconds } from './lap-pace'

test.each([
  [
    'with a timer',
    { totalDistanceMeters: 400, totalTimerTimeSeconds: 80, totalElapsedTimeSeconds: 95 },
    80,
    200,
  ],
  ['with only a reported duration', { totalDistanceMeters: 400, reportedDurationSeconds: 80 }, 80, 200],
  [
    'whose timer stood still',
    { totalDistanceMeters: 400, totalTimerTimeSeconds: 0, totalElapsedTimeSeconds: 300 },
    0,
    null,
  ],
  ['without any distance', { totalDistanceMeters: 0, totalTimerTimeSeconds: 60 }, 60, null],
  ['without a duration', { totalDistanceMeters: 400, totalTimerTimeSeconds: null }, null, null],
])('a lap %s has a duration and a pace only as far as they are known', (_, lap, seconds, pace) => {
  expect(recordedLapSeconds(lap)).toBe(seconds)
  expect(lapPaceSecPerKm(lap)).toBe(pace)
})
