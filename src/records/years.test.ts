/*
 * Checks where `withYearHeadings` puts the year in a block that spans New Year.
 */
import { expect, test } from 'vitest'
import { withYearHeadings } from './years'

const block = { dateFrom: '2025-12-15', dateTo: '2026-01-11' }
const partsOf = (mondays: string[], thisMonday = '2026-03-09', firstDay = '') =>
  withYearHeadings(
    mondays.map((key) => ({ key })),
    block,
    thisMonday,
    firstDay,
  ).map((part) => (typeof part === 'string' ? part : part.key.slice(5)))

test('the heading of a past year is above its last week, even if that week is empty', () => {
  // The week of 12-29 ends on 2026-01-04 and counts as 2026, so the last week of 2025 is that of
  // 12-22.
  expect(partsOf(['2026-01-05', '2025-12-29', '2025-12-22'])).toEqual(['01-05', '12-29', '2025', '12-22'])
  expect(partsOf(['2026-01-05'])).toEqual(['01-05', '2025'])
  expect(partsOf(['2025-12-15'])).toEqual(['2025', '12-15'])
  expect(partsOf([])).toEqual(['2025'])
  expect(partsOf(['2025-12-22'], '2025-12-22')).toEqual(['12-22'])
  // The week of 12-22 ends on 12-28: a list that begins a day later gets no heading.
  expect(partsOf(['2026-01-05'], undefined, '2025-12-29')).toEqual(['01-05'])
  expect(partsOf(['2026-01-05'], undefined, '2025-12-28')).toEqual(['01-05', '2025'])
})
