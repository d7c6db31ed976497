/*
 * Checks the days offered for a move, with `today` passed in so that the clock doesn't matter.
 */
import { expect, test } from 'vitest'
import { moveCandidateDates } from './move-days'

test('a session can move to the remaining free days of its week', () => {
  const plannedDates = ['2026-12-14', '2026-12-16', '2026-12-18']
  const labelsOn = (today: string, date = '2026-12-16') =>
    moveCandidateDates(date, { plannedDates, today }).map(({ label }) => label)
  expect(labelsOn('2026-12-15')).toEqual(['周二 12/15', '周四 12/17', '周六 12/19', '周日 12/20'])
  expect(labelsOn('2026-12-20')).toEqual(['周日 12/20'])
  // A week that is over offers nothing, nor does a date without its zero padding.
  expect([labelsOn('2026-12-21'), labelsOn('2026-12-15', '2026-12-6')]).toEqual([[], []])
})
