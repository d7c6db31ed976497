/*
 * Checks the curve's values at chosen days, the words and position for each stage, and how a list
 * of training days is cut and scaled.
 */
import { expect, test } from 'vitest'
import {
  readSupercompensation,
  stageOf,
  supercompensationAt,
  supercompensationHeadline,
} from './supercompensation'

test('performance falls after a hard session, rises above the old level, and returns to it', () => {
  const course = [0, 1, 2, 2.2, 3.8, 7.5].map((day) => Number(supercompensationAt(day).toFixed(2)))
  expect(course).toEqual([0, -0.93, -0.1, 0.06, 0.55, 0])
})

test.each([
  [0, '刚练完，能力先往下掉', '今天刚练完大课', 0],
  [4, '这两天，比练之前更强', '大课后第 4 天', 4],
  [6.5, '多出来的，正在退回去', '大课后第 6.5 天', 6.5],
  [10, '回到原来的水平了', '上次大课 10 天前，已回原水平附近', null],
  [-1, '练完先掉，歇好了才涨', undefined, undefined],
])('with `lastHardDaysAgo` at %d, the message is "%s"', (lastHardDaysAgo, message, text, day) => {
  const runner = readSupercompensation({ lastHardDaysAgo })
  // At -1 no session is known, so there is no stage and `day` is undefined. At 10 the stage exists
  // but lies past the curve's end, so `day` is null.
  const stage = stageOf(runner)
  expect(supercompensationHeadline(runner)).toBe(message)
  expect(stage && stage.text + stage.figure).toBe(text ?? null)
  expect(stage?.day).toBe(day)
})

test('only the last two weeks are drawn, but the heaviest day of all sets the scale', () => {
  // Loads run from 160 down to 145, so the heaviest day is outside the 14 shown. The day with a
  // null load is dropped before the cut and takes no place.
  const days = Array.from({ length: 16 }, (_, index) => ({ load: 160 - index, hard: index === 15 }))
  const read = readSupercompensation({ days: [...days, { load: null }] }).days!
  expect([read.shown.length, read.heaviest, read.shown.at(-1)]).toEqual([
    14,
    160,
    { load: 145, isHard: true },
  ])
})
