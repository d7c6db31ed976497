/*
 * Checks which figure is highlighted, with its label, unit and supporting text, and how distances
 * are written.
 */
import { expect, test } from 'vitest'
import { pace, speed } from '@/training/quantities'
import { activityHighlightMetric, formatMetersOrKm } from './highlight-metric'
import { rep } from './test-reps'

const nothing = { fastestKm: null, fastestKmSpeed: null, avgPace: null, avgSpeed: null, duration: null }

// In the first case the reps of 400 and 1000 metres tie at 200 seconds per kilometre, and the
// later one gives the distance in the label. The average of 3'50 equals 460 seconds over 2
// kilometres, which includes the 30 seconds without a distance.
test.each([
  [
    'the fastest rep of an interval session',
    { ...nothing, fastestKm: pace(240) },
    [rep(400, 80), rep(0, 30), rep(1000, 200), rep(600, 150)],
    ['最快一组 · 1.00 公里', "3'20", '/公里', "组均 3'50/公里 · 共 4 组"],
  ],
  [
    'the speed of a ride’s fastest kilometre',
    { ...nothing, fastestKmSpeed: speed(38.2), avgSpeed: speed(28.3) },
    [],
    ['最快 1 公里', '38.2', '公里/时', '均速 28.3 公里/时'],
  ],
  [
    'the pace of a run’s fastest kilometre',
    { ...nothing, fastestKm: pace(240), duration: '45:30' },
    [],
    ['最快公里', "4'00", '/公里', '用时 45:30'],
  ],
  [
    'the fastest kilometre if no rep has a distance',
    { ...nothing, fastestKm: pace(240) },
    [rep(0, 30)],
    ['最快公里', "4'00", '/公里', ''],
  ],
])('the highlighted figure is %s', (_, activityData, reps, [label, value, unit, support]) => {
  expect(activityHighlightMetric(activityData, reps)).toMatchObject({ label, value, unit, support })
})

test('an activity without any figures has no highlight', () => {
  expect(activityHighlightMetric(nothing, [])).toBeNull()
})

// 999.6 is below 1000 before rounding, so it stays in metres and reads 1000 米.
test('distances below a kilometre are shown in metres', () => {
  expect([400, 999.6, 1000, 2500, 0, -5, null].map(formatMetersOrKm)).toEqual([
    '400 米',
    '1000 米',
    '1.00 公里',
    '2.50 公里',
    '',
    '',
    '',
  ])
})
