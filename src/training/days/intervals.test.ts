/*
 * Pins the rounding and the units of the two label helpers.
 */
import { expect, test } from 'vitest'
import { repDistanceLabel, restDurationLabel } from './intervals'

// 1250 rounds up to 1300 metres before it is labelled.
test.each([
  [400, '400 米'],
  [1000, '1 公里'],
  [1250, '1.3 公里'],
])('a rep of %d metres is labelled %s', (metres, label) => expect(repDistanceLabel(metres)).toBe(label))

// 183 goes to the nearest multiple of 5, which is 185.
test.each([
  [90, '90 秒'],
  [60, '1 分'],
  [150, '2 分 30 秒'],
  [183, '3 分 5 秒'],
])('a recovery of %d seconds is labelled %s', (seconds, label) =>
  expect(restDurationLabel(seconds)).toBe(label),
)
