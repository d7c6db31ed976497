/*
 * Checks, mostly in tables of input and expected result, how durations are read and how durations
 * and distances are written. Many rows sit where rounding or the choice of format changes the
 * result.
 */
import { expect, it } from 'vitest'
import {
  buildIsoDuration,
  formatClockWithUnit,
  formatDistanceKm,
  formatHoursMinutes,
  formatIsoDurationClock,
  formatKm2,
  formatKmShort,
  formatMetres,
  formatMillisClock,
  formatSecondsText,
  isoDurationParts,
  parseDurationSeconds,
} from './durations'

// `P1M` is a month and counts as 0, unlike the minutes in `PT0.5M`. `PT1H and more` doesn't match
// as a whole, is then read as a clock time, and gives 0 because it doesn't begin with a digit.
it.each([
  ['PT1H30M', 5400],
  ['PT0.5M', 30],
  ['P1W', 604_800],
  ['P1DT1S', 86_401],
  ['P1M', 0],
  [' PT45S ', 45],
  ['1:02:03', 3723],
  ['12:30', 750],
  ['90', 90],
  ['PT1H and more', 0],
  ['', 0],
  [null, 0],
])('the duration %j is read as %i seconds', (text, seconds) => {
  expect(parseDurationSeconds(text)).toBe(seconds)
})

it('an ISO duration is built from hours, minutes and seconds, and split into them again', () => {
  expect([buildIsoDuration(0, 0, 0), buildIsoDuration(1, 0, 5), buildIsoDuration(0, 90, 0)]).toEqual([
    'PT0S',
    'PT1H5S',
    'PT90M',
  ])
  expect(isoDurationParts('PT90M')).toEqual({ hours: 1, minutes: 30, seconds: 0 })
  expect(isoDurationParts('1:30')).toEqual({ hours: 0, minutes: 0, seconds: 0 })
})

// Hours decide the format only if they aren't zero: `PT0H4M` is 4:00, not 0:04:00.
it.each([
  ['PT90M', '90:00'],
  ['PT1H2M3S', '1:02:03'],
  ['PT0H4M', '4:00'],
  ['PT60S', '1:00'],
  ['PT10M3.52S', '10:03'],
  ['12:30', '12:30'],
])('the duration %s is shown as %s', (text, clock) => {
  expect(formatIsoDurationClock(text)).toBe(clock)
})

// Seconds are rounded before they are split: 59.6 becomes 60 and so 1 分钟, not 60 秒. 7170 seconds
// are 119.5 minutes, which round to 120 and so 2 小时.
it.each([
  [formatDistanceKm, { 0: '', 0.4: '400 米', 10.5: '10.5 公里', 12: '12 公里' }],
  [formatKmShort, { 0.4: '400 米', 1.2: '1.2km', 6: '6km' }],
  [formatKm2, { 3: '3 公里', 3.25: '3.25 公里', 3.254: '3.25 公里' }],
  [formatMetres, { 5: '5 米', 400.25: '400.3 米', 1000: '1 公里', 1500: '1.5 公里' }],
  [formatSecondsText, { 0: '', 45: '45 秒', 59.6: '1 分钟', 125: '2 分 5 秒' }],
  [
    formatHoursMinutes,
    { 90: '1 分 30 秒', 3599.5: '1 小时', 5400: '1 小时 30 分钟', 7140: '1 小时 59 分钟', 7170: '2 小时' },
  ],
] as const)('%o writes values with their units, and nothing for a missing one', (write, texts) => {
  expect(Object.fromEntries(Object.keys(texts).map((value) => [value, write(Number(value))]))).toEqual(texts)
  expect(write(null)).toBe('')
})

it('a pace is written with its unit, and a time in milliseconds is rounded down to seconds', () => {
  expect(formatClockWithUnit(329.6, '公里')).toBe('5:30/公里')
  expect(formatClockWithUnit(105, '100 米')).toBe('1:45/100 米')
  // 65,900 ms are 65.9 seconds, cut to 65; rounding would give 1:06. `NaN` counts as missing, so
  // the 7 seconds are used.
  expect([formatMillisClock(65_900, 0), formatMillisClock(NaN, 7)]).toEqual(['1:05', '0:07'])
})
