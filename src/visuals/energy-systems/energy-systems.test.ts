/*
 * These tests cover the interpolated share of aerobic energy, the recognition of races by name,
 * and the goal that combines both.
 */
import { expect, test } from 'vitest'
import {
  aerobicShareAt,
  aerobicShareCurve,
  EQUAL_SHARES_POSITION,
  goalIn,
  typicalRaceSeconds,
} from './energy-systems'

test('the longer an effort takes, the more of it is aerobic', () => {
  // NaN and 5 seconds are raised to the table's first entry, 10 seconds; 14,400 is lowered to its
  // last, 10,800.
  const shares = [NaN, 5, 60, 75, 5400, 14_400].map((seconds) => Math.round(aerobicShareAt(seconds)))
  expect(shares).toEqual([6, 6, 45, 51, 98, 99])
  expect(aerobicShareAt(Math.exp(EQUAL_SHARES_POSITION))).toBeCloseTo(50, 1)
  expect(aerobicShareCurve.map(([, share]) => share)).toEqual(
    aerobicShareCurve.map(([, share]) => share).sort((a, b) => a! - b!),
  )
})

// 15公里 and 1.5公里 must not pass for 5公里: a digit or a point before the number prevents the match.
test.each([
  ['半程马拉松', 5400],
  ['Half Marathon', 5400],
  ['上海马拉松', 10_800],
  ['42.195 公里', 10_800],
  ['10 km', 2500],
  ['10公里 42分', 2500],
  ['5000米', 1200],
  ['1 mile', 260],
  ['15公里', undefined],
  ['1.5公里', undefined],
  ['8000米', undefined],
  ['3公里', undefined],
])('the usual time in seconds for the race "%s" is %s', (name, seconds) => {
  expect(typicalRaceSeconds(name)).toBe(seconds)
})

test('a goal’s aerobic share follows from its own time, or else from the usual time of its race', () => {
  expect(goalIn({ goalEvent: '半马' })?.share).toBeCloseTo(98.4, 1)
  // The goal's own time is enough for a race that is not in the table.
  expect(goalIn({ goalEvent: '3公里', goalSeconds: 600 })?.share).toBe(90)
  expect(goalIn({ goalEvent: '3公里' })).toBeNull()
})
