/*
 * Checks how the days before an activity become daily loads, weekly sums and load ratios. The same
 * `week` serves the first two tests, as it mixes known loads, a rest day and several kinds of
 * unknown days.
 */
import { expect, test } from 'vitest'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { loadSafetyOf, recentLoads, weeklyLoads } from './load-days'

const day = (dailyLoad: number | null, more: Partial<LoadTrendDay> = {}): LoadTrendDay => ({
  date: '2026-03-08',
  dailyLoad,
  ...more,
})
/**
 * Exactly the seven days that `recentLoads` needs. The 30 of the `missing_day` must be ignored,
 * because the status outranks the number.
 */
const week = [
  day(50, { baselineDailyLoad21d: 40 }),
  day(null, { coverageStatus: 'rest_day' }),
  day(0, { coverageStatus: 'unknown_no_activity' }),
  day(30, { coverageStatus: 'missing_day', baselineDailyLoad21d: 42 }),
  day(60),
  day(null),
  day(70),
]

test('a rest day has a load of 0, and the load of a day without data is unknown', () => {
  expect(recentLoads(week)).toEqual({
    loads: [50, 0, null, null, 60, null, 70],
    baselines: [40, null, null, 42, null, null, null],
  })
  expect(recentLoads(week.slice(1))).toBeNull()
})

test('loads are added up for each of four weeks, of which at least two must be known', () => {
  const unknown = Array.from({ length: 7 }, () => day(null))
  // 50 + 0 + 60 + 70 = 180; unknown days are skipped, and a week without known days stays null,
  // not 0.
  expect(weeklyLoads([...week, ...unknown, ...week, ...week])).toEqual([180, null, 180, 180])
  expect(weeklyLoads([...week, ...week, ...week])).toBeNull()
  expect(weeklyLoads([...unknown, ...unknown, ...unknown, ...week])).toBeNull()
})

test('a load ratio above 1.5 counts as risky, and a day without a ratio says why', () => {
  // The limit itself isn't risky: 1.6 and 1.51 count, 1.5 doesn't.
  const days = [1.6, 1.51, 1.5, null].map((loadRatio) => day(40, { loadRatio }))
  const { data } = loadSafetyOf(days)!
  expect(data.riskDays).toBe(2)
  expect(data.days.at(-1)).toEqual({ date: '2026-03-08', ratio: undefined, load: 40, reason: 'no_data' })
  expect(loadSafetyOf([day(40)])).toBeNull()
})
