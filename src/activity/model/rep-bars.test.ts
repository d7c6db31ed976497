/*
 * Checks the bars of an interval session and the texts made from them.
 */
import { expect, test } from 'vitest'
import type { RepBout } from '@/training/zones/reps'
import { repBarsHeading, repPaceBars, repReadout, repTooltipRows } from './rep-bars'
import { rep } from './test-reps'

const barsOf = (...reps: RepBout[]) => repPaceBars(reps, { lt2_pace_sec_per_km: 255 })!
const heightsOf = (...paces: number[]) =>
  barsOf(...paces.map((pace) => rep(1000, pace))).bars.map(({ height }) => height)

test('the faster a rep, the higher its bar, and small differences look small', () => {
  // The middle pace lies halfway between 100 and the lowest height of 38. One second of difference
  // costs only about 9 per cent, as the scale doesn't stretch a narrow span to the full range.
  expect(heightsOf(240, 250, 260)).toEqual([100, 69, 38])
  expect(heightsOf(240, 241).map(Math.round)).toEqual([100, 91])
  expect(heightsOf(240, 240)).toEqual([100, 100])
  expect(repPaceBars([rep(1000, 240), rep(0, 60)], null)).toBeNull()
})

// A spread above 20 m shows both ends. Otherwise the median is rounded to tens, and 约 appears if
// that moves it by more than 3 m: 395 becomes 400, but 401 is close enough.
test.each([
  [[1003, 1001, 998], '每组 1 公里 的配速'],
  [[401, 402, 395], '每组 400 米 的配速'],
  [[395, 395], '每组约 400 米 的配速'],
  [[1000, 400], '每组 400 米–1 公里 的配速'],
  [[1608, 1605], '每组 1.61 公里 的配速'],
])('the heading names the distance of reps of %j m', (distances, heading) => {
  expect(repBarsHeading(barsOf(...distances.map((metres) => rep(metres, 240))))).toBe(heading)
})

test('each rep with a distance is compared with the average of these reps', () => {
  // The rep without distance gets no bar, and its 90 s don't count: 500 s over 2000 m give 250.
  // The rep after it is therefore numbered 3.
  const reps = barsOf(rep(1000, 252), rep(400, 96, { avgHeartRate: 171.6 }), rep(0, 90), rep(600, 152))
  expect(reps).toMatchObject({ average: 250, fastestIndex: 1, repDistanceM: 600 })
  expect(reps.bars.map(({ zoneName }) => zoneName)).toEqual(['临界配速附近', '临界配速附近', '临界配速附近'])
  expect(repTooltipRows(reps.bars[1]!, reps.average).map(({ label, value }) => `${label} ${value}`)).toEqual([
    "配速 4'00",
    '距离 400 米',
    '用时 1:36',
    '平均心率 172 bpm',
    '与组均 快 10 秒',
  ])
  expect([0, 1, 2].map((index) => repReadout(reps, index))).toEqual([
    "第 1 组 · 4'12 · 前半程 · 比组均慢 2 秒",
    "第 2 组 · 4'00 · 前半程 · 比组均快 10 秒",
    "第 3 组 · 4'13 · 后半程 · 比组均慢 3 秒",
  ])
})
