/*
 * Checks the arithmetic of choosing a stretch, in kilometres: ends that are moved too far, lengths
 * that don't fit the run, and rounding at the shortest length allowed.
 */
import { expect, test } from 'vitest'
import { clampToRun, isLongEnough, stretchOfLength, type Stretch } from './stretch'

/**
 * Rounds to whole metres, so that floating-point remainders don't fail the comparison.
 */
const tidy = ({ start, end }: Stretch) => [start, end].map((km) => Number(km.toFixed(3)))

// Each row has a title, the stretch after the move, the length of the run, the end that was moved
// and the expected ends.
test.each<[string, Stretch, number, keyof Stretch, number[]]>([
  ['an end that is moved before the start stops just after it', { start: 2, end: 1 }, 8, 'end', [2, 2.1]],
  ['a start that is moved past the end stops just before it', { start: 3, end: 2 }, 8, 'start', [1.9, 2]],
  ['an end beyond the run becomes the end of the run', { start: 1, end: 99 }, 8.2, 'end', [1, 8.2]],
  ['an empty field counts as 0', { start: NaN, end: 2 }, 8, 'start', [0, 2]],
  ['a run of 50 m is selected as a whole', { start: 0, end: 0 }, 0.05, 'end', [0, 0.05]],
])('choosing a stretch of a run: %s', (_, stretch, total, moved, expected) => {
  expect(tidy(clampToRun(stretch, total, moved))).toEqual(expected)
})

// In a run of 3 km, 1 km from 2.5 would end at 3.5, so the start moves back to 2.
test('a stretch of a given length keeps its start, or begins earlier if the run ends too soon', () => {
  expect(stretchOfLength({ start: 1, end: 1.5 }, 1, 3)).toEqual({ start: 1, end: 2 })
  expect(stretchOfLength({ start: 2.5, end: 3 }, 1, 3)).toEqual({ start: 2, end: 3 })
  expect(stretchOfLength({ start: 2.5, end: 3 }, 5, 3)).toEqual({ start: 0, end: 3 })
  // 0.3 − 0.2 is a little less than 0.1.
  expect(isLongEnough({ start: 0.2, end: 0.3 })).toBe(true)
})
