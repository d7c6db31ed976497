/*
 * Checks how `layOutBlocks` places sessions on the day's time axis: their length, their lanes and
 * the free space around them. Times go in as minutes; most results are compared in hours.
 */
import { expect, test } from 'vitest'
import type { CalendarSession } from '@/training/days/sessions'
import { layOutBlocks } from './blocks'

/**
 * The cast hides fields that are left out here, so a layout that reads another one gets undefined
 * without a type error.
 */
const run = (startMinute: number | null, km = 0) =>
  ({ kind: 'done', startMinute, km, entry: { durationSeconds: null } }) as CalendarSession
const planned = (startMinute: number | null, km = 0, isAfternoon = false) =>
  ({ kind: 'planned', startMinute, km, isAfternoon }) as CalendarSession
const spans = (...sessions: CalendarSession[]) =>
  layOutBlocks(sessions).blocks.map(({ start, end, lane }) => [start / 60, end / 60, lane])

test('blocks are long enough to be read, and stay within the day', () => {
  // A start at 22:30 is moved back to 21:00, so that the two-hour block ends by 23:00.
  expect(spans(run(22.5 * 60))).toEqual([[21, 23, 0]])
  expect(spans(run(250))).toEqual([[5, 7, 0]])
  expect(spans(planned(7 * 60, 10))).toEqual([[7, 10, 0]])
  expect(spans(planned(null, 40, true))).toEqual([[18, 22, 0]])
})

test('blocks that would touch are in separate lanes, and of two that start together the finished one is above', () => {
  expect(spans(planned(480), run(480)).map(([, , lane]) => lane)).toEqual([0, 1])
  expect(layOutBlocks([planned(480), run(480)]).blocks[0]!.session.kind).toBe('done')
  // The first block lasts from 420 to 540. A gap of 5 minutes still allows one lane; 4 minutes
  // don't.
  expect(layOutBlocks([run(420), run(545)]).lanes).toBe(1)
  expect(layOutBlocks([run(420), run(544)]).lanes).toBe(2)
})

test('two sessions in one lane share the space between them, so that their texts never overlap', () => {
  // The blocks end at 9:00 and start at 18:00, so they share the gap at its middle, 13:30.
  const { blocks } = layOutBlocks([run(7 * 60), planned(18 * 60)])
  expect(blocks.map(({ freeFrom, freeUntil }) => [freeFrom / 60, freeUntil / 60])).toEqual([
    [5, 13.5],
    [13.5, 23],
  ])
})
