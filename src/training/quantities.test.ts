/*
 * Checks how distances, times, speeds and paces are written, both as separate value and unit and
 * as whole text. Tables cover the rounding at a full minute and the input that counts as missing.
 */
import { expect, test } from 'vitest'
import {
  distance,
  duration,
  formatPaceFromTotals,
  formatPaceMarks,
  pace,
  PACE_UNIT_SHORT,
  paceClockText,
  paceText,
  quantityText,
  speed,
} from './quantities'

// 59.6 seconds round up into the next minute, to 1'00, while 0.4 is under the half second from
// which a pace counts.
test.each([
  [305, "5'05", `5'05"`],
  [59.6, "1'00", `1'00"`],
  [299.6, "5'00", `5'00"`],
  [0.4, null, '—'],
  [-300, null, '—'],
  [Infinity, null, '—'],
  [null, null, '—'],
])('a pace of %s seconds is written %s, or %s with closing marks', (seconds, clock, marks) => {
  expect([paceClockText(seconds), formatPaceMarks(seconds)]).toEqual([clock, marks])
})

test('a quantity keeps its value and unit apart, and `quantityText` joins them', () => {
  expect(distance(12.608, 2)).toEqual({ value: '12.61', unit: '公里' })
  const quantities = [distance(9.2), distance(3), distance(18, 1), duration(3909), pace(289), speed(28.34)]
  expect(quantities.map((quantity) => quantity && quantityText(quantity))).toEqual([
    '9.2 公里',
    '3 公里',
    '18.0 公里',
    '1:05:09',
    "4'49/公里",
    '28.3 公里/时',
  ])
  expect([pace(null), speed(0), speed(undefined)]).toEqual([null, null, null])
  // 1500 s over 5000 m are 300 s per km.
  expect(formatPaceFromTotals(1500, 5000)).toBe('5:00/km')
})

// Duplicates are dropped after formatting: 300.2 and 299.8 differ as numbers, but both read 5:00
// and so appear once.
test.each([
  [305, '5:05/公里', `5'05"/km`],
  [[299.6, 320], '5:00–5:20/公里', `5'00"–5'20"/km`],
  [[300.2, 299.8], '5:00/公里', `5'00"/km`],
  [[undefined, 320], '5:20/公里', `5'20"/km`],
  [0, '', ''],
  [[null, Infinity], '', ''],
])(
  'a pace of %j seconds is written “%s”, or “%s” with closing marks and the short unit',
  (seconds, text, short) => {
    expect(paceText(seconds)).toBe(text)
    expect(paceText(seconds, { marks: 'closed', unit: PACE_UNIT_SHORT })).toBe(short)
  },
)
