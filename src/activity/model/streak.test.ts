/*
 * Fixes today at Wednesday 2026-03-11, so the current week starts on Monday 2026-03-09.
 */
import { expect, test } from 'vitest'
import { computeWeeklyStreak } from './streak'

// The New Year row needs a clock ahead of UTC: 16:30Z on Sunday 21 December must already be Monday
// the 22nd there, while 'soon' is dropped.
test.each([
  ['nothing yet', [], [0, 0, false]],
  ['this week only', ['2026-03-09'], [1, 1, true]],
  ['three weeks, but not this one', ['2026-02-16', '2026-02-22', '2026-02-24', '2026-03-08'], [3, 3, false]],
  [
    'three weeks, a gap, and two more',
    ['2026-02-01', '2026-02-05', '2026-02-10', '2026-03-03', '2026-03-11'],
    [2, 3, true],
  ],
  ['long ago', ['2026-02-20'], [0, 1, false]],
  [
    "over New Year, by the runner's clock",
    ['2025-12-21T16:30:00Z', '2025-12-31', '2026-01-05', 'soon'],
    [0, 3, false],
  ],
])('weeks in a row with training: %s', (_, dates, [currentWeeks, bestWeeks, trainedThisWeek]) => {
  expect(computeWeeklyStreak(dates, '2026-03-11')).toEqual({ currentWeeks, bestWeeks, trainedThisWeek })
})
