/*
 * Checks the conversions between typed times, their parts and the wheels. The tables list input
 * beside the expected parts or text, with limits, carries and full-width digits among them. For
 * the wheels, a text is turned into column values and back, which has to give the same text.
 */
import { expect, test } from 'vitest'
import {
  formatTimeText,
  parseTimeParts,
  secondsFieldText,
  stepTimeParts,
  timeWheelIndices,
  timeWheelSpec,
  timeWheelText,
  type TimeMode,
  type TimeParts,
} from './time-parts'

const parts = (hours: string, minutes: string, seconds: string): TimeParts => ({ hours, minutes, seconds })

// With a colon, 99 seconds are cut to 59. Without one, 4599 can't be minutes and seconds, so it is
// read as 4599 seconds: 1:16:39.
test.each([
  ['1:5:7', parts('1', '5', '7')],
  ['45:99', parts('', '45', '59')],
  ['125:30', parts('', '125', '30')],
  ['４５：３０', parts('', '45', '30')],
  ['13000', parts('1', '30', '0')],
  ['4530', parts('', '45', '30')],
  ['4599', parts('1', '16', '39')],
  ['90', parts('', '1', '30')],
  ['0', parts('', '', '')],
  ['3h45', parts('', '', '')],
])('the typed time "%s" is read as %o', (text, expected) => {
  expect(parseTimeParts(text)).toEqual(expected)
})

// 59.25 and one second make 60.25, so the minute is carried and .25 stays. A result of zero
// empties all parts.
test.each<[TimeParts, number, TimeMode, TimeParts]>([
  [parts('', '', '59.25'), 1, 'duration', parts('', '1', '0.25')],
  [parts('', '4', '0'), -60, 'pace', parts('', '3', '0')],
  [parts('', '0', '1'), -1, 'duration', parts('', '', '')],
  [parts('', '59', '59'), 1, 'duration', parts('1', '0', '0')],
])('stepping %o by %i seconds as a %s gives %o', (from, seconds, mode, expected) => {
  expect(stepTimeParts(from, seconds, mode)).toEqual(expected)
})

// Hundredths are cut, not rounded, and points after the first are dropped.
test.each([
  ['7.456', true, '7.45'],
  ['.5', true, '0.5'],
  ['７５', false, '59'],
  ['1.2.3', true, '1.23'],
])('the typed seconds "%s" (hundredths allowed: %s) become "%s"', (text, withFraction, expected) => {
  expect(secondsFieldText(text, withFraction)).toBe(expected)
})

test('a wheel shows its start value for a time that it can’t show, and any other time exactly', () => {
  const fiveK = timeWheelSpec('duration', '5k')
  // The 5k wheel begins at 10 minutes, so 8:00 doesn't fit and the start value of 28:00 is shown.
  expect(timeWheelIndices('8:00', fiveK)).toEqual([28, 0])
  expect(timeWheelIndices('', fiveK)).toEqual([28, 0])
  for (const [text, distance] of [
    ['0:00:12.34', '100m'],
    ['0:22:07', '5k'],
    ['3:05:09', 'marathon'],
  ] as const) {
    // The three distances cover a wheel with hundredths, one without hours and one with them.
    const spec = timeWheelSpec('duration', distance)
    expect(timeWheelText(timeWheelIndices(text, spec), spec)).toBe(text)
  }
  // Zero in all columns means that no time is set.
  expect(timeWheelText([0, 0, 0], timeWheelSpec('duration', '100m'))).toBe('')
  expect(timeWheelText([4, 5], timeWheelSpec('pace'))).toBe('4:05')
})

// Hours appear only if there are any or they are required, and 45 seconds stand alone unless it is
// a pace.
test.each<[string, TimeMode, boolean, string, hours?: true]>([
  ['5:3', 'pace', false, '5:03'],
  ['45', 'duration', false, '45'],
  ['1:02:03.456', 'duration', true, '1:02:03.45'],
  ['0:40:58', 'duration', false, '40:58'],
  ['28:05', 'duration', false, '0:28:05', true],
  ['', 'duration', false, ''],
])(
  'the time "%s" as a %s (hundredths allowed: %s, hours required: $4) is shown as "%s"',
  (text, mode, withFraction, expected, withHours) => {
    expect(formatTimeText(text, mode, withFraction, withHours)).toBe(expected)
  },
)
