/*
 * Checks the state of a streak and its sentence together, for a fixed today, so the results don't
 * depend on the clock. The cases sit at the steps where the level of fire or ice changes.
 */
import { expect, test } from 'vitest'
import { shiftDateKey } from '@/lib/time'
import { streakStateOf, streakText } from './streak'

/**
 * The day before yesterday is 28 February, so a row of three days crosses the end of the month.
 */
const TODAY = '2026-03-02'
const daysAgo = (...days: number[]) => days.map((day) => shiftDateKey(TODAY, -day))
/**
 * `row(1, 7)` gives the days from 1 to 7 days ago, so training today is still missing.
 */
const row = (from: number, count: number) => daysAgo(...Array.from({ length: count }, (_, day) => from + day))

test.each([
  ['no training', [], { phase: 'none', daysSinceLast: null }, '还没有训练记录'],
  [
    'three days of training across the end of a month',
    row(0, 3),
    { phase: 'fire', fireLevel: 2 },
    '连续 3 天',
  ],
  ['seven days of training until yesterday', row(1, 7), { phase: 'fire', fireLevel: 3 }, '连续 7 天'],
  [
    'ten days of training until yesterday',
    row(1, 10),
    { phase: 'fire', fireLevel: 4 },
    '连续 10 天，火焰变成青色了',
  ],
  ['two days off', row(2, 9), { phase: 'ice', iceLevel: 1 }, '已经 2 天没训练，蒙了一层霜'],
  ['four days off', daysAgo(4), { phase: 'ice', iceLevel: 2 }, '已经 4 天没训练，结了厚厚一层霜'],
  ['a week off', daysAgo(7, 9), { phase: 'ice', iceLevel: 3, days: 1 }, '已经 7 天没训练，冻住了'],
  [
    'two runs on the same day, and one with an invalid date',
    [TODAY, `${TODAY}T18:30:00Z`, '2026-3-1'],
    { days: 1, fireLevel: 1 },
    '连续 1 天',
  ],
])('after %s, the streak reads $3', (_, dates, state, text) => {
  const streak = streakStateOf(dates, TODAY)
  // Compares only the fields that a case names; the others may have any value.
  expect(streak).toMatchObject(state)
  expect(streakText(streak)).toBe(text)
})
