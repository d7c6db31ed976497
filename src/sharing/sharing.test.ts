/*
 * Checks the plain functions behind sharing: the model and file name of an activity's card, the
 * token in an address, and Chinese numerals. They are called directly, without a page or a
 * service.
 */
import { expect, test } from 'vitest'
import { buildActivityShareModel, shareCardFileName } from './card/model'
import { chineseNumber } from './poster/words'
import { shareTokenIn } from './public/token'

test('a card shows the chosen fields of the snapshot, except for values that aren’t numbers', () => {
  // The blank name, the NaN heart rate and the unknown field each have to disappear without an
  // error.
  const model = buildActivityShareModel({
    name: ' ',
    date: '2025-03-14T23:30:00Z',
    fields: ['pace', 'distance', 'duration', 'heartRate', 'route', 'secret'],
    distanceKm: 10,
    durationSeconds: 3725,
    paceSecondsPerKm: 299.6,
    avgBpm: Number.NaN,
  })
  expect(model.title).toBe('训练')
  // The order is that of the chosen fields. 299.6 seconds round to 5:00, and 3725 seconds are 1
  // hour, 2 minutes and 5 seconds.
  expect(model.stats.map(({ value, unit }) => value + unit)).toEqual(['5:00/km', '10.00km', '1:02:05'])
  expect(model).toMatchObject({ hasRoute: false, dateLabel: '2025 年 3 月 14 日' })
  // Day and time are expected as written in the snapshot; moved to China's time zone, they would
  // be 07:30 on the 15th.
  expect(model.when).toMatchObject({ weekday: '周五', short: '3.14', time: '23:30' })
  expect(buildActivityShareModel(null)).toMatchObject({ stats: [], when: null, ownerName: null })
  expect(shareCardFileName({ date: '2025-03-14T23:30:00Z' })).toBe('strivon-run-20250314.png')
})

test('a shared ride has an average speed in place of a pace', () => {
  const ride = { activityType: 'RIDE', fields: ['distance', 'pace'], distanceKm: 30, paceSecondsPerKm: 140 }
  const { stats } = buildActivityShareModel(ride)
  // 3600 / 140 seconds per kilometre gives 25.7 km/h.
  expect(stats.map(({ label, value, unit }) => `${label} ${value} ${unit}`)).toEqual([
    '距离 30.00 km',
    '均速 25.7 km/h',
  ])
})

test.each([
  ['/s/ab_1', '', 'ab_1'],
  ['/ai/share/ab%20c/more', '', 'ab c'],
  ['/s/thought/12', '', null],
  ['/any/path', '?share=xyz', 'xyz'],
  ['/s/%E0%A4%A', '', '%E0%A4%A'],
  ['/settings', '', null],
])('the token in the address %s%s is %s', (pathname, search, token) => {
  // A broken escape such as %E0%A4%A makes decoding throw, and the token is then expected
  // undecoded.
  expect(shareTokenIn({ pathname, search })).toBe(token)
})

test('numbers up to 31 are written in Chinese characters', () => {
  // 10 and 20 are the edges: no 一 before 十, and nothing after it.
  expect([3, 10, 12, 20, 31].map(chineseNumber)).toEqual(['三', '十', '十二', '二十', '三十一'])
})
