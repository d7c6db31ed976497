/*
 * Checks the formatters for paces and speeds and the measures of a lap. The first table runs each
 * formatter over its own list of values, the second checks duration and pace of one lap per row.
 */
import { expect, test } from 'vitest'
import {
  formatPaceFromMinutes,
  formatPaceFromSpeed,
  formatSpeedOneDecimal,
  lapPaceSecPerKm,
  paceClockText,
  recordedLapSeconds,
} from './pace-texts'

// The values sit at the edges: 59.6 seconds must carry over to a full minute, and 4.9999 minutes
// are 299.994 seconds, written as 5'00. A speed of 12 km/h takes 3600 / 12 = 300 seconds per
// kilometre. Zero, negative and missing values give null.
test.each<
  [(value: number | null | undefined) => string | null, [number | null | undefined, string | null][]]
>([
  [
    paceClockText,
    [
      [305, "5'05"],
      [59.6, "1'00"],
      [0.4, null],
      [-300, null],
      [Infinity, null],
      [null, null],
    ],
  ],
  [
    formatPaceFromMinutes,
    [
      [5.5, "5'30"],
      [4.9999, "5'00"],
      [0.001, null],
      [undefined, null],
    ],
  ],
  [
    formatPaceFromSpeed,
    [
      [12, "5'00"],
      [0, null],
      [-12, null],
      [NaN, null],
      [null, null],
    ],
  ],
  [
    formatSpeedOneDecimal,
    [
      [28.34, '28.3'],
      [30, '30.0'],
      [0, null],
      [null, null],
    ],
  ],
])('%o', (write, cases) => {
  // Comparing whole lists shows every wrong value of a formatter in one failure.
  expect(cases.map(([value]) => write(value))).toEqual(cases.map(([, text]) => text))
})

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
])('a lap %s', (_, lap, seconds, pace) => {
  expect(recordedLapSeconds(lap)).toBe(seconds)
  expect(lapPaceSecPerKm(lap)).toBe(pace)
})
