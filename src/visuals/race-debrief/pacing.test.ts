/*
 * Checks when a start counts as too fast, and what a slower one would change.
 */
import { expect, test } from 'vitest'
import { detectFastStart, simulateEvenStart } from './pacing'

const splitsOf = (...paces: number[]) => paces.map((pace) => ({ pace }))
const race = splitsOf(290, 292, 291, 293, 292, 300, 305, 310, 315, 320)

// Against 300 the first five splits gain 42 seconds and the rest lose 50. Seven splits are one too
// few.
test('a start counts as too fast only if it was faster than the reference pace and there are enough splits to tell', () => {
  expect(detectFastStart(race, 300)).toBe(true)
  expect(detectFastStart(race.slice(0, 7), 300)).toBe(false)
  expect(detectFastStart(race, 285)).toBe(false)
  expect(detectFastStart(race, NaN)).toBe(false)
  expect(detectFastStart(splitsOf(294, 298, 304, 306), 300, 2)).toBe(true)
})

test('starting five seconds per kilometre slower regains time where the runner faded', () => {
  const paces = simulateEvenStart(race, 300, { slowerBy: 5, payback: 1.6 })
  // The start costs 25 seconds, times 1.6 is 40 of the 50 lost, so each fade shrinks by 80 %: 320
  // becomes 304.
  expect(paces).toEqual([295, 297, 296, 298, 297, 300, 301, 302, 303, 304])
  expect(simulateEvenStart(race, 300, { slowerBy: 0, payback: 1.6 })).toEqual(race.map(({ pace }) => pace))
})
