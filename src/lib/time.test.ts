/*
 * Checks the date and time functions against fixed moments, most of them close to midnight or to a
 * change of the clocks. The first group runs once per device time zone, because no result may
 * depend on the device. Functions that get no zone use the runner's, which is module state and
 * starts as Shanghai; a test that needs another one sets it, and `afterEach` puts it back. Where
 * "now" matters, it is passed as an argument or `Date` is faked.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  addMonths,
  buildDayStrip,
  clampDateKey,
  currentMonthRange,
  dateRangeLabel,
  dateWindow,
  daysBetween,
  formatClockTime,
  formatRelativeTime,
  getUserTimeZone,
  isPastDateKey,
  isWeekStartWithin,
  momentMillis,
  mondayOf,
  monthWeekStarts,
  normalizeTimeZone,
  parseTimestamp,
  roundedRatio,
  setUserTimeZone,
  shiftDateKey,
  timeZoneLabel,
  toDateKey,
  todayKey,
  weekOffsetOf,
  weekRangeAt,
  zonedDateParts,
  zonedHour,
  zonedTimeOfDay,
} from './time'

const NEW_YORK = 'America/New_York'
const AUCKLAND = 'Pacific/Auckland'
const SHANGHAI = 'Asia/Shanghai'

afterEach(() => {
  vi.useRealTimers()
  // A missing name selects Shanghai, on which the tests that set no zone rely.
  setUserTimeZone(null)
})

describe.each([SHANGHAI, NEW_YORK, AUCKLAND])('on a device in %s', (deviceZone) => {
  beforeEach(() => {
    const before = process.env.TZ
    process.env.TZ = deviceZone
    return () => {
      process.env.TZ = before
    }
  })

  it.each([
    [SHANGHAI, '2026-03-08T15:59:59Z', '2026-03-08 23:59'],
    [SHANGHAI, '2026-03-08T16:00:00Z', '2026-03-09 00:00'],
    // New York loses an hour on 8 March and repeats one on 1 November.
    [NEW_YORK, '2026-03-08T04:59:59Z', '2026-03-07 23:59'],
    [NEW_YORK, '2026-03-08T05:00:00Z', '2026-03-08 00:00'],
    [NEW_YORK, '2026-03-08T06:59:59Z', '2026-03-08 01:59'],
    [NEW_YORK, '2026-03-08T07:00:00Z', '2026-03-08 03:00'],
    [NEW_YORK, '2026-03-09T03:59:59Z', '2026-03-08 23:59'],
    [NEW_YORK, '2026-03-09T04:00:00Z', '2026-03-09 00:00'],
    [NEW_YORK, '2026-11-01T05:59:59Z', '2026-11-01 01:59'],
    [NEW_YORK, '2026-11-01T06:00:00Z', '2026-11-01 01:00'],
    [NEW_YORK, '2026-11-02T04:59:59Z', '2026-11-01 23:59'],
    [NEW_YORK, '2026-11-02T05:00:00Z', '2026-11-02 00:00'],
    // Auckland repeats an hour on 5 April and loses one on 27 September.
    [AUCKLAND, '2026-04-04T10:59:59Z', '2026-04-04 23:59'],
    [AUCKLAND, '2026-04-04T11:00:00Z', '2026-04-05 00:00'],
    [AUCKLAND, '2026-04-05T11:59:59Z', '2026-04-05 23:59'],
    [AUCKLAND, '2026-04-05T12:00:00Z', '2026-04-06 00:00'],
    [AUCKLAND, '2026-09-26T14:00:00Z', '2026-09-27 03:00'],
  ])('in %s, the moment %s is %s on the clock', (zone, moment, shown) => {
    expect(`${toDateKey(moment, zone)} ${zonedTimeOfDay(moment, zone).slice(0, 5)}`).toBe(shown)
    // Characters 11 and 12 of the expected text are the hour, so '2026-03-08 23:59' gives 23.
    expect(zonedHour(new Date(moment), zone)).toBe(Number(shown.slice(11, 13)))
  })

  // For 02:30 on 8 March, the offset of the day before (-5 hours) gives 07:30Z, when clocks show
  // 03:30, and that of the day after (-4) gives 06:30Z, when they show 01:30. Neither fits, so the
  // first is taken. For 01:30 on 1 November the earlier offset (-4) fits at once, which selects
  // the first of the two.
  it.each([
    [SHANGHAI, '2026-03-09T00:00:00', '2026-03-08T16:00:00.000Z'],
    [NEW_YORK, '2026-03-08T00:00', '2026-03-08T05:00:00.000Z'],
    [NEW_YORK, '2026-03-09 00:00:00', '2026-03-09T04:00:00.000Z'],
    // 02:30 never comes on 8 March, and 01:30 comes twice on 1 November.
    [NEW_YORK, '2026-03-08T02:30:00', '2026-03-08T07:30:00.000Z'],
    [NEW_YORK, '2026-11-01T01:30:00', '2026-11-01T05:30:00.000Z'],
    [AUCKLAND, '2026-04-05T12:00:00.250', '2026-04-05T00:00:00.250Z'],
    [AUCKLAND, '2026-04-05T12:00:00+08:00', '2026-04-05T04:00:00.000Z'],
  ])('for a runner in %s, the text %s means the moment %s', (zone, text, moment) => {
    // `momentMillis` takes no zone; a text without one is read in the runner's. The text ending in
    // +08:00 must ignore this setting.
    setUserTimeZone(zone)
    expect(new Date(momentMillis(text)).toISOString()).toBe(moment)
  })

  it('days and weeks are those of the runner’s time zone, not the device’s', () => {
    // At this moment it is 01:00 on Monday 9 March in Shanghai but 13:00 on Sunday 8 March in New
    // York, so day, weekday and week all differ.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-08T17:00:00Z') })
    expect(todayKey()).toBe('2026-03-09')
    expect(weekRangeAt()).toEqual({ dateFrom: '2026-03-09', dateTo: '2026-03-15' })
    expect(weekRangeAt(0, NEW_YORK)).toEqual({ dateFrom: '2026-03-02', dateTo: '2026-03-08' })
    expect(zonedDateParts()).toEqual({ year: 2026, month: 3, day: 9, hour: 1, weekday: 'Mon' })
    expect(zonedDateParts(Date.now(), NEW_YORK)).toMatchObject({ day: 8, hour: 13, weekday: 'Sun' })
    setUserTimeZone(NEW_YORK)
    // Null and an empty name mean the runner's zone, by now New York, and not the default.
    expect([toDateKey(Date.now(), null), toDateKey(Date.now(), '')]).toEqual(['2026-03-08', '2026-03-08'])
  })

  it('no day is skipped or counted twice when the clocks change', () => {
    // 2026 has 365 days, so the 366 entries, counted from 0, end on the first day of 2027.
    const days = Array.from({ length: 366 }, (_, index) => shiftDateKey('2026-01-01', index))
    expect([new Set(days).size, days.at(-1)]).toEqual([366, '2027-01-01'])
    // Collects the days whose distance is wrong, so that a failure shows which ones they are.
    expect(days.filter((day, index) => daysBetween('2026-01-01', day) !== index)).toEqual([])
    expect(daysBetween('2026-01-01', '2027-01-01')).toBe(365)
    expect(shiftDateKey('2026-02-28', 1)).toBe('2026-03-01')
  })
})

it('a time zone that does not exist is replaced by Shanghai’s', () => {
  expect(setUserTimeZone('Mars/Olympus')).toBe(SHANGHAI)
  expect(getUserTimeZone()).toBe(SHANGHAI)
  // Blank text counts as missing. ' utc ' is trimmed and comes back under the name that `Intl`
  // gives the zone.
  expect([normalizeTimeZone('  '), normalizeTimeZone(' utc ')]).toEqual([SHANGHAI, 'UTC'])
  // Auckland is not among the options, so its id serves as the label.
  expect([timeZoneLabel('Asia/Tokyo'), timeZoneLabel(AUCKLAND)]).toEqual(['东京时间', AUCKLAND])
})

describe('weeks and months', () => {
  // Noon on Wednesday 11 March in Shanghai; the current week runs from 9 to 15 March.
  const now = '2026-03-11T04:00:00Z'

  it('weeks are counted back from the current one', () => {
    expect(weekRangeAt(1, SHANGHAI, now)).toEqual({ dateFrom: '2026-03-02', dateTo: '2026-03-08' })
    // 31 December belongs to the week of Monday 29 December, 70 days before 9 March, hence 10.
    // Text that is no day gives 0.
    const offsets = ['2026-03-15', '2026-03-16', '2026-03-08', '2025-12-31', 'soon'].map((key) =>
      weekOffsetOf(key, SHANGHAI, now),
    )
    expect(offsets).toEqual([0, -1, 1, 10, 0])
  })

  it('a month is covered by whole weeks, and months are counted across the end of a year', () => {
    // 1 March 2026 is a Sunday, so the first week begins on 23 February. From there to 31 March
    // are 36 days: five whole weeks and a started sixth.
    expect(monthWeekStarts('2026-03')).toEqual([
      '2026-02-23',
      '2026-03-02',
      '2026-03-09',
      '2026-03-16',
      '2026-03-23',
      '2026-03-30',
    ])
    // The smallest case: this February has 28 days and begins on a Monday.
    expect(monthWeekStarts('2027-02')).toHaveLength(4)
    // It is 23:00 on 31 December in Shanghai. The last day is found as the day before 1 January,
    // so the month count has to cross the year.
    expect(currentMonthRange(SHANGHAI, '2026-12-31T15:00:00Z')).toEqual({
      dateFrom: '2026-12-01',
      dateTo: '2026-12-31',
    })
    // Months are counted from year 0: 2026 × 12 + 4 - 17 = 24299, which is 2024 × 12 + 11, so
    // December 2024.
    expect([addMonths('2026-12', 1), addMonths('2026-01', -1), addMonths('2026-05', -17)]).toEqual([
      '2027-01',
      '2025-12',
      '2024-12',
    ])
  })

  it('text that is no day is returned unchanged, and never counts as past', () => {
    // '2026-3-1' lacks the leading zeros. Compared as text it could give a wrong order, so it is
    // not taken for a day at all.
    expect([mondayOf('soon'), shiftDateKey('', 3), isPastDateKey('2026-3-1')]).toEqual(['soon', '', false])
  })
})

describe('strips of days', () => {
  it('a strip marks today and future days', () => {
    // Starts on a Friday and crosses the end of February, so the third cell has to be 1 March.
    const strip = buildDayStrip('2026-02-27', '2026-02-28', 3)
    expect(strip.map((cell) => [cell.weekdayLabel, cell.dayOfMonth, cell.isToday, cell.isFuture])).toEqual([
      ['五', '27', false, false],
      ['六', '28', true, false],
      ['日', '01', false, true],
    ])
  })

  it('a strip stays between the first and the last day, and a week has the seven days from its Monday', () => {
    const range = dateWindow('2026-03-01', '2026-03-31')
    // A strip of seven days that starts on 25 March ends on the 31st, so a later start would reach
    // beyond the last day.
    expect(range.latest).toBe('2026-03-25')
    const clamped = ['2026-02-01', '2026-03-10', '2026-03-30'].map((key) => clampDateKey(key, range))
    expect(clamped).toEqual(['2026-03-01', '2026-03-10', '2026-03-25'])
    expect(isWeekStartWithin('2026-03-09', '2026-03-15')).toBe(true)
    // Seven days after the Monday is already the next week; the day six days after it, above, is
    // the last that counts.
    expect(isWeekStartWithin('2026-03-09', '2026-03-16')).toBe(false)
    // 10 March is a Tuesday, so no week starts there, although the other day follows directly.
    expect(isWeekStartWithin('2026-03-10', '2026-03-11')).toBe(false)
  })

  it('a drag moves a strip by whole days', () => {
    // 130 / 50 = 2.6 gives 3. -20 / 50 = -0.4 would round to -0, which becomes plain 0, as do a
    // width of 0 and NaN.
    expect([roundedRatio(130, 50), roundedRatio(-20, 50), roundedRatio(10, 0), roundedRatio(NaN, 5)]).toEqual(
      [3, 0, 0, 0],
    )
  })
})

describe('texts', () => {
  it('a range of days is named by its first and last day', () => {
    // Both ends count, so seven days from 30 March end on 5 April; a single day gets no dash.
    expect([dateRangeLabel('2026-03-30'), dateRangeLabel('2026-03-30', 1)]).toEqual([
      '3月30日 — 4月5日',
      '3月30日',
    ])
  })

  // Only the first text is a moment and is moved to Shanghai's time. '6:30' stays without a
  // leading zero, and 27000 seconds are 7.5 hours.
  it.each([
    ['2026-03-08T22:30:00Z', '06:30'],
    ['06:30:00', '06:30'],
    ['6:30', '6:30'],
    ['27000', '07:30'],
    ['早上', '早上'],
    [null, ''],
  ])('the time of day %j is shown as %j', (text, shown) => {
    expect(formatClockTime(text)).toBe(shown)
  })

  it('a moment that can’t be read is shown as it is, and the console warns of it', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // The capital T makes the text look like an ISO moment. That is why it leads to a warning,
    // while '早上' above is returned without one.
    expect(formatClockTime('Tomorrow')).toBe('Tomorrow')
    expect(warn).toHaveBeenCalledWith('Time formatting failed:', 'Tomorrow')
  })

  // Minutes and hours are rounded: 29 seconds give 0 minutes, 30 give 1, and 23 hours 36 minutes
  // give 24 hours, so days are used. From there calendar days in Shanghai count: 9 March 23:00 and
  // 9 March 01:00 are both two days ago, though 37 and 59 hours have passed. 25 January is 45 days
  // back, beyond the 30 for which days are shown.
  it.each([
    ['2026-03-11T04:05:00Z', '刚刚'],
    ['2026-03-11T03:59:31Z', '刚刚'],
    ['2026-03-11T03:59:30Z', '1 分钟前'],
    ['2026-03-11T03:00:24Z', '1 小时前'],
    ['2026-03-10T04:24:00Z', '1 天前'],
    ['2026-03-09T15:00:00Z', '2 天前'],
    ['2026-03-08T17:00:00Z', '2 天前'],
    ['2026-01-24T17:00:00Z', '2026/1/25'],
    ['', ''],
    ['yesterday', ''],
  ])('on 11 March 2026 at 04:00 UTC, the age of the moment %j is shown as %j', (moment, age) => {
    expect(formatRelativeTime(moment, '2026-03-11T04:00:00Z')).toBe(age)
  })
})

describe('timestamps of devices', () => {
  // The number of digits selects the unit: below 1e10 seconds, below 1e13 milliseconds, otherwise
  // nanoseconds. The hyphen in '2026-03-08' marks it as a date; otherwise it would be read as the
  // number 2026.
  it.each([
    [1772928000],
    ['1772928000'],
    [1772928000000],
    ['1772928000000000000'],
    ['2026-03-08T08:00:00+08:00'],
    ['2026-03-08'],
  ])('the timestamp %s means midnight UTC on 8 March 2026', (value) => {
    expect(parseTimestamp(value).toISOString()).toBe('2026-03-08T00:00:00.000Z')
  })

  it('a timestamp that can’t be read is replaced by the given one in seconds, or else by now', () => {
    // With now at 5000 ms, the two fallbacks can be told apart: 90 seconds become 90,000 ms, and
    // without a fallback the result is the faked present.
    vi.useFakeTimers({ toFake: ['Date'], now: 5000 })
    expect([parseTimestamp('none', 90).getTime(), parseTimestamp(null).getTime()]).toEqual([90_000, 5000])
  })
})
