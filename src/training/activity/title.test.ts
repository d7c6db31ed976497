/*
 * Checks how a title joins the kind of activity and its name. An unknown running subtype falls
 * back to the general label, and a name that already contains the label isn't given it twice.
 */
import { expect, test } from 'vitest'
import { activity } from '@/training/test-records'
import { activityTitle } from './title'

test.each([
  ['RUN', 'treadmill_running', '有氧跑', '跑步机 · 有氧跑'],
  ['RUN', 'trail_running', '北山爬坡', '越野跑 · 北山爬坡'],
  ['RUN', 'Track Running', '8 × 400 米', '田径场 · 8 × 400 米'],
  ['RUN', 'some_new_running', '有氧跑', '跑步 · 有氧跑'],
  ['RUN', null, '滨江跑步', '滨江跑步'],
  ['RIDE', 'road_biking', '骑行', '骑行'],
])(
  'an activity with the types %s and %s, called %s, has the title %s',
  (activityType, activitySubType, name, title) => {
    expect(activityTitle(activity(1, { activityType, activitySubType, name }))).toBe(title)
  },
)
