import { expect, test } from 'vitest'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { weeklyLoadBuckets } from '@/training/load/training-weeks'
import { aggregateBuckets, dayBuckets, everyDayUntil } from './buckets'
import { absenceText, amountStats, bandShares, shareText } from './figures'
import { halfDaysByDay, halvesOf } from './half-days'

const WEDNESDAY = '2026-12-23'
const run = (date: string, volumeKm: number): LoadTrendDay => ({
  date,
  coverageStatus: 'observed',
  activityCount: 1,
  volumeKm,
  movingTimeMin: volumeKm * 5,
  dailyLoad: volumeKm * 6,
  aerobicBaseLoad: volumeKm * 4,
  thresholdLoad: volumeKm * 2,
  loadRatio: 1.1,
})
const rest = (date: string): LoadTrendDay => ({ date, coverageStatus: 'rest_day' })

const days = [
  ...['07', '08', '09', '10', '11', '12', '13'].map((day) => rest(`2026-12-${day}`)),
  run('2026-12-14', 1.05),
  run('2026-12-15', 2.04),
  run('2026-12-16', 3.06),
  { ...run('2026-12-17', 9), coverageStatus: 'missing_day' },
  // Only strength training
  { ...run('2026-12-18', 0), dailyLoad: 0, aerobicBaseLoad: 0, thresholdLoad: 0 },
  ...['19', '20'].map((day) => rest(`2026-12-${day}`)),
  run('2026-12-21', 8.04),
  rest('2026-12-22'),
  run(WEDNESDAY, 12.01),
  ...['24', '25', '26', '27'].map((day) => ({ date: `2026-12-${day}` })),
]
const byDay = dayBuckets(days, WEDNESDAY)
const byWeek = aggregateBuckets(byDay, 'week')

test('the weeks in the load chart have the same sums as the weeks in the records, and the current one’s last day so far is today', () => {
  const records = weeklyLoadBuckets(days, WEDNESDAY, 3)
  expect(byWeek.map(({ km, minutes, load }) => [km ?? 0, minutes ?? 0, load ?? 0])).toEqual(
    records.map(({ km, minutes, load }) => [km, minutes, load]),
  )
  expect(byWeek.at(-1)).toMatchObject({
    from: -2,
    to: 5,
    dayCount: 3,
    loadedDays: 2,
    last: { date: WEDNESDAY },
  })
  expect(aggregateBuckets(byDay, 'month')).toMatchObject([
    { dateFrom: '2026-12-07', dateTo: '2026-12-27', loadedDays: 6 },
  ])
})

test('while a year is missing between two others, each month keeps its place in the load chart', () => {
  const known = [run('2024-12-31', 5), run('2026-01-01', 8), run('2026-01-02', 8)]
  const months = aggregateBuckets(dayBuckets(everyDayUntil('2026-01-04', known), '2026-01-02'), 'month')
  expect(months).toHaveLength(14)
  expect(months[1]).toMatchObject({ dateFrom: '2025-01-01', from: -366, to: -335, loadedDays: 0 })
  expect(months.at(-1)).toMatchObject({ dateFrom: '2026-01-01', from: -1, to: 3, loadedDays: 2 })
})

test('an empty column says why it is empty, unless its day is still to come', () => {
  expect(byWeek.map(absenceText)).toEqual(['无训练记录', '', ''])
  expect([byDay[0]!, byDay[10]!, byDay.at(-1)!].map(absenceText)).toEqual(['休息', '没有数据', ''])
})

test('the figures add up the columns in sight, and mention days without data', () => {
  expect(amountStats('distance', byWeek, 'week').map(({ value, hint }) => `${value} ${hint}`)).toEqual([
    '26.2 km',
    '10.8 km / 周',
    '5 另有 1 天无数据',
  ])
  expect(bandShares(byWeek)!.map(shareText)).toEqual(['67%', '33%', '0%', '0%', '0%'])
  expect(bandShares(byDay.slice(0, 7))).toBeNull()
  expect([0.004, 0.996, 1.2].map(shareText)).toEqual(['<1%', '100%', '100%'])
})

test('half a day without training has a load of 0, and one that wasn’t measured is unknown', () => {
  const rows = halfDaysByDay(
    [
      { date: '2026-12-21', morning: 40, afternoon: null, afternoonUnknown: true },
      { date: WEDNESDAY, morning: 30, afternoon: 5, morningUnknown: true },
    ],
    WEDNESDAY,
  )
  const of = (from: number, to: number) => halvesOf({ from, to }, rows)
  expect(of(-2, -1)).toEqual({
    morning: { load: 40, isPartial: false },
    afternoon: { load: null, isPartial: true },
  })
  expect(of(-1, 0).morning).toEqual({ load: 0, isPartial: false })
  expect(of(-2, 5)).toEqual({
    morning: { load: 70, isPartial: true },
    afternoon: { load: 5, isPartial: true },
  })
})
