/*
 * Checks the arithmetic of the chart's views with plain numbers, counted in days from a fixed
 * Wednesday, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import {
  clampToBounds,
  granularityFor,
  periodThatShows,
  periodView,
  reconcilePresetDays,
  zoomAround,
} from './view'

const WEDNESDAY = '2026-12-23'

// 90 days round to 13 weeks. The newest begins on Monday, at -2, and 12 weeks before that is -86.
// `to` is the first day after the view: 5 is next Monday, 9 is 1 January.
test.each([
  [7, 'day', { from: -6, to: 5 }],
  [90, 'week', { from: -86, to: 5 }],
  [365, 'month', { from: -356, to: 9 }],
] as const)(
  'a period of %i days grouped by %s ends with the current week or month',
  (days, granularity, view) => {
    expect(periodView(days, granularity, WEDNESDAY)).toEqual(view)
  },
)

test('the period shown first includes the runner’s last training, even if that was months ago', () => {
  const firstPeriod = (day: string) => periodThatShows(day, WEDNESDAY)
  // 25 September is 89 days back, but 90 days by week begin at -86, so the next longer period is
  // needed.
  expect(['2026-12-22', '2026-10-25', '2026-09-25', '2026-01-02'].map(firstPeriod)).toEqual([
    30, 90, 180, 365,
  ])
})

test('another grouping keeps the period, or takes the nearest one with a readable number of columns', () => {
  // 30 days make about one month column, and at least 4 are wanted. Of 180 and 365, which both
  // fit, 180 is nearer.
  expect(reconcilePresetDays('month', 30)).toBe(180)
  expect(reconcilePresetDays('day', 365)).toBe(30)
  expect(reconcilePresetDays('week', 7)).toBe(30)
  expect(reconcilePresetDays('week', 45)).toBe(45)
})

test('zooming out turns days into weeks and months, and zooming in turns them back', () => {
  expect([61, 60].map((days) => granularityFor(days, 'day'))).toEqual(['week', 'day'])
  // 27 days are 3.9 weeks, just under 4 columns; 430 are 61.4, just over 60.
  expect([27, 430].map((days) => granularityFor(days, 'week'))).toEqual(['day', 'month'])
  expect([3650, 100].map((days) => granularityFor(days, 'month'))).toEqual(['month', 'week'])
})

test('zooming keeps the day under the fingers in place, and a view never leaves its bounds', () => {
  // The day at a quarter of the width is -75. Half the span is 50 days, of which 12.5 lie before
  // it and 37.5 after.
  expect(zoomAround({ from: -100, to: 0 }, 0.5, 0.25)).toEqual({ from: -87.5, to: -37.5 })
  const bounds = { from: -50, to: 5 }
  expect(clampToBounds({ from: -80, to: -60 }, bounds)).toEqual({ from: -50, to: -30 })
  expect(clampToBounds({ from: -10, to: 90 }, bounds)).toEqual(bounds)
  // Half a day is widened to 4 days first, and then moved back so that it ends at 5.
  expect(clampToBounds({ from: 4, to: 4.5 }, bounds)).toEqual({ from: 1, to: 5 })
})
