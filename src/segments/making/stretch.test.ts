import { expect, test } from 'vitest'
import { isLongEnough, stretchOfLength, withinRun, type Stretch } from './stretch'

const tidy = ({ start, end }: Stretch) => [start, end].map((km) => Number(km.toFixed(3)))

test.each<[string, Stretch, number, keyof Stretch, number[]]>([
  ['an end before the start stops behind it', { start: 2, end: 1 }, 8, 'end', [2, 2.1]],
  ['a start behind the end stops before it', { start: 3, end: 2 }, 8, 'start', [1.9, 2]],
  ['nothing lies beyond the run', { start: 1, end: 99 }, 8.2, 'end', [1, 8.2]],
  ['an emptied field is the start', { start: NaN, end: 2 }, 8, 'start', [0, 2]],
  ['a run of fifty metres is taken whole', { start: 0, end: 0 }, 0.05, 'end', [0, 0.05]],
])('%s', (_, stretch, total, moved, expected) => {
  expect(tidy(withinRun(stretch, total, moved))).toEqual(expected)
})

test('a length is taken from where the stretch starts, or from farther back if the run ends before', () => {
  expect(stretchOfLength({ start: 1, end: 1.5 }, 1, 3)).toEqual({ start: 1, end: 2 })
  expect(stretchOfLength({ start: 2.5, end: 3 }, 1, 3)).toEqual({ start: 2, end: 3 })
  expect(stretchOfLength({ start: 2.5, end: 3 }, 5, 3)).toEqual({ start: 0, end: 3 })
  // 0.3 − 0.2 is a little less than 0.1.
  expect(isLongEnough({ start: 0.2, end: 0.3 })).toBe(true)
})
