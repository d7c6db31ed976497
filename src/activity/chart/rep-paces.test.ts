/*
 * Checks the bounds of the bar scale and the text lines of a repetition, using bars that `rep`
 * fills with defaults, so that a case names only what matters to it.
 */
import { expect, test } from 'vitest'
import { repSpeedBounds, repTextLines, type RepPaceBar } from './rep-paces'

const rep = (paceSecPerKm: number | null, changes: Partial<RepPaceBar> = {}): RepPaceBar => ({
  ordinal: 3,
  paceSecPerKm,
  distanceM: 400,
  durationS: 96,
  avgHeartRate: 171.6,
  zoneLabel: '无氧阈值 / 间歇',
  intensity: 'interval',
  lapCount: 1,
  ...changes,
})

test.each([
  ['small differences stand out', [240, 250], 3.94, 4.2],
  ['equal reps still have bars', [240, 240], 4.0, 4.19],
  ['a rep without a pace is ignored', [240, null, 250], 3.94, 4.2],
  ['there is one even if no rep has a pace', [null], 0.96, 1.01],
])('the scale of the bars: %s', (_, paces, min, max) => {
  // Two equal paces of 240 give 4.17 m/s and the minimum span of 0.125, hence 4.00 to 4.19.
  const bounds = repSpeedBounds(paces.map((pace) => rep(pace)))
  expect(bounds.min).toBeCloseTo(min, 2)
  expect(bounds.max).toBeCloseTo(max, 2)
})

test('the text about a rep leaves out what is unknown', () => {
  expect(repTextLines(rep(240))).toEqual([
    '第 3 组 · 无氧阈值 / 间歇',
    '配速 4:00/公里',
    '距离 400 m',
    '用时 1:36',
    '平均心率 172 bpm',
  ])
  // From 1000 m on the distance is in kilometres, and three laps add the last line.
  const bare = rep(null, { distanceM: 1500, durationS: 0, avgHeartRate: null, lapCount: 3 })
  expect(repTextLines(bare)).toEqual(['第 3 组 · 无氧阈值 / 间歇', '距离 1.50 公里', '由 3 个设备圈拼成'])
})
