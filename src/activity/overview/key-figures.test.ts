/*
 * Checks which figure leads an activity's overview and which ones follow it. Each row passes its
 * figures to `heroFigure` and hands the result on to `keyFigures`, which leaves out a distance or
 * duration that already leads. Both results are flattened to text, so that labels, units and order
 * are compared at once.
 */
import { expect, test } from 'vitest'
import { distance, pace, speed } from '@/training/quantities'
import { heroFigure, keyFigures, type KeyFigure } from './key-figures'

const RUN = {
  distance: distance(12.61),
  duration: '1:00:44',
  avgPace: pace(289),
  avgSpeed: null,
  avgHeartRate: 157,
  isCycling: false,
}
const NOTHING = { ...RUN, distance: null, duration: null, avgPace: null, avgHeartRate: null }
const PLAIN = false
const text = ({ label, value, unit }: KeyFigure) => `${label} ${value}${unit}`

test.each([
  [
    'a run include its average pace',
    RUN,
    PLAIN,
    '距离 12.61公里',
    "运动时间 1:00:44, 平均配速 4'49/公里, 平均心率 157bpm",
  ],
  [
    'a session with reps don’t include its average pace',
    RUN,
    true,
    '距离 12.61公里',
    '运动时间 1:00:44, 平均心率 157bpm',
  ],
  [
    'a ride include its average speed',
    { ...RUN, avgPace: null, avgSpeed: speed(25.6), isCycling: true },
    PLAIN,
    '距离 12.61公里',
    '运动时间 1:00:44, 平均速度 25.6公里/时, 平均心率 157bpm',
  ],
  ['a gym session begin with its duration', { ...NOTHING, duration: '40:12' }, PLAIN, '时长 40:12', ''],
  ['a record without values are empty', NOTHING, PLAIN, '', ''],
])('the key figures of %s', (_, figures, isStructured, leading, others) => {
  // Null becomes an empty text here, so the record without values must have no leading figure at
  // all.
  const hero = heroFigure(figures, null, false)
  expect(hero ? text(hero) : '').toBe(leading)
  expect(keyFigures(figures, hero, isStructured).map(text).join(', ')).toBe(others)
})

test('for a race, the time comes before the distance', () => {
  // The duration leads a race, so `keyFigures` drops it and begins with the distance.
  const hero = heroFigure(RUN, null, true)
  expect([hero!, ...keyFigures(RUN, hero, PLAIN)].map(text).slice(0, 2)).toEqual([
    '用时 1:00:44',
    '距离 12.61公里',
  ])
})
