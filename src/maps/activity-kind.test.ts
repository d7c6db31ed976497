/*
 * Checks which icon and label an activity gets from its types and its title, and which of these
 * wins.
 */
import { expect, test } from 'vitest'
import { classifyActivityKind } from './activity-kind'

// The underscore counts as part of a word, so STRENGTH_TRAINING alone matches nothing and stays
// unknown. A type of RUN beats “training” in the title, while a treadmill named anywhere makes the
// run an indoor one.
test.each([
  [{ sportType: 'cycling', name: '晨跑' }, 'bike', '骑行'],
  [{ sportType: 'treadmill_running', activityType: 'RUN', name: 'Tempo training' }, 'footprints', '室内跑'],
  [{ sportType: 'generic', activityType: 'RUN', name: 'Tempo training' }, 'footprints', '跑步'],
  [{ activityType: 'RUN', name: '跑步机 5 公里' }, 'footprints', '室内跑'],
  [{ sportType: 'STRENGTH_TRAINING' }, 'activity', '训练'],
  [{ sportType: 'STRENGTH_TRAINING', activityType: 'STRENGTH' }, 'dumbbell', '力量'],
  [{ name: 'Score 42' }, 'activity', '训练'],
  [{ name: '周三泳池' }, 'waves', '游泳'],
  [{ name: 'Indoor rowing' }, 'heart-pulse', '有氧'],
  [{ sportType: ' ', activityType: null }, 'activity', '训练'],
])('an activity with %j has the icon %s and the label %s', (activity, icon, label) => {
  expect(classifyActivityKind(activity)).toEqual({ icon, label })
})
