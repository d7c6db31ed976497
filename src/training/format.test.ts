/*
 * Checks how days, times and numbers are written, and which records each filter keeps. The date
 * cases fake the clock and may change the runner's time zone, because the current year and the
 * shown day depend on both. Invalid input is tested next to valid input, since each formatter has
 * its own fallback.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { setUserTimeZone } from '@/lib/time'
import {
  formatClockDuration,
  formatDecimal2,
  formatEntryDate,
  formatOneDecimal,
  formatRoundedInteger,
  formatShortDate,
  formatShortDateTime,
  formatWeekdayShortDate,
  localDateOf,
  parseTimestampMs,
  slashDateWithYear,
  weekdayName,
} from './format'
import { filterTrainingEntries, type FilterableEntry } from './entries/record-filters'

// Clock and time zone are shared by the whole module, so a test that left them changed would alter
// the results of the next ones.
afterEach(() => {
  vi.useRealTimers()
  setUserTimeZone(null)
})

it('a date shows its year only if that isn’t the current one', () => {
  // In the default zone, eight hours ahead of UTC, this moment is already midnight on 1 January
  // 2025. 2025 is therefore the current year, and 2024 has to be written out.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-12-31T16:00:00Z') })
  expect([formatEntryDate('2025-03-07'), formatEntryDate('2024-12-30')]).toEqual([
    '3月7日 周五',
    '2024年12月30日 周一',
  ])
  const both = ['2025-03-07', '2024-12-30']
  expect(both.map((day) => slashDateWithYear(day))).toEqual(['3/7', '2024/12/30'])
  expect(both.map((day) => formatShortDateTime(`${day}T08:05+08:00`))).toEqual([
    '3/7 08:05',
    '2024/12/30 08:05',
  ])
  expect(formatWeekdayShortDate('2025-03-07')).toBe('周五 3/7')
  // Without leading zeros the text is no valid day: the weekday is empty, and the other two
  // formatters return their input.
  expect([weekdayName('2025-3-7'), formatEntryDate('2025-3-7'), formatWeekdayShortDate('soon')]).toEqual([
    '',
    '2025-3-7',
    'soon',
  ])
})

// Rounding comes before the choice of form: 3599.5 becomes 3600 and so gets an hour. -0.2 rounds
// to negative zero, which is written without a sign.
it.each([
  [formatClockDuration, [0, 59.6, 3599.5, 3909], ['0:00', '1:00', '1:00:00', '1:05:09']],
  [formatDecimal2, [0, 3.256], ['0.00', '3.26']],
  [formatOneDecimal, [12, NaN], ['12.0', '—']],
  [formatRoundedInteger, [152.5, -0.2], ['153', '0']],
])('numbers are rounded, and a missing one is a dash: %o', (write, values, texts) => {
  expect(values.map(write)).toEqual(texts)
  expect(write(null)).toBe('—')
})

it('a date and time are shown in the runner’s time zone', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00:00Z') })
  const moment = '2026-05-01T00:05:00Z'
  // 00:05 UTC is 08:05 on the same day in the default zone, but 20:05 on the day before in New
  // York.
  expect([formatShortDateTime(moment), localDateOf(moment)]).toEqual(['5/1 08:05', '2026-05-01'])
  setUserTimeZone('America/New_York')
  expect([formatShortDateTime(moment), localDateOf(moment)]).toEqual(['4/30 20:05', '2026-04-30'])
  // A day without a time isn't moved by the zone, and text that can't be read as a time gives its
  // first ten characters.
  expect([localDateOf('2026-05-01'), localDateOf('2026-05-01 morning')]).toEqual(['2026-05-01', '2026-05-01'])
  expect([formatShortDateTime('soon'), formatShortDate('2026-05-01T08:00'), formatShortDate('soon')]).toEqual(
    ['', '05/01', 'soon'],
  )
  expect([parseTimestampMs('1970-01-01T00:00:01Z'), parseTimestampMs('soon')]).toEqual([1000, 0])
})

describe('the filters of the records', () => {
  // The sprints have no `planned` field at all, which has to count as unplanned.
  const entries: (FilterableEntry & { id: string })[] = [
    {
      id: 'easy run',
      kind: 'activity',
      activityType: 'RUN',
      isRun: true,
      intensity: 'aerobic',
      planned: true,
    },
    { id: 'sprints', kind: 'activity', activityType: 'RUN', isRun: true, intensity: 'sprint' },
    { id: 'ride', kind: 'activity', activityType: 'RIDE', isRun: false, intensity: 'unknown' },
    { id: 'planned tempo', kind: 'plan', activityType: 'RUN', intensity: 'threshold' },
    { id: 'planned gym', kind: 'plan', activityType: 'STRENGTH', intensity: 'unknown' },
  ]

  // "another" is no known key, so everything is kept.
  it.each([
    ['run', ['easy run', 'sprints', 'planned tempo']],
    ['quality', ['sprints', 'planned tempo']],
    ['planned', ['planned tempo', 'planned gym']],
    ['unplanned', ['sprints', 'ride']],
    ['another', entries.map(({ id }) => id)],
  ])('"%s" keeps the entries %j', (key, kept) => {
    expect(filterTrainingEntries(entries, key).map(({ id }) => id)).toEqual(kept)
  })
})
