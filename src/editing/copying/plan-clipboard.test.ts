import { expect, test } from 'vitest'
import { buildPastePayload, clipboardPlanName, copiedPlan, copyPlanToClipboard } from './plan-clipboard'

test('a team’s session is pasted as a personal one without place and time, and each paste gets its own copy of the workout', () => {
  const trainTask = { kind: 'SINGLE', name: '持续跑', targetWeightKg: 20 }
  const details = {
    activityType: 'RUN',
    name: '周二间歇',
    location: '田径场',
    scheduledTime: '07:15',
    trainTask,
  }
  copyPlanToClipboard({ id: 4, teamId: 2, date: '2026-12-22', details }, 'team')
  trainTask.name = 'changed'

  const [first, second] = ['2026-12-24', '2026-12-25'].map((date) =>
    buildPastePayload(copiedPlan.value!, date, 7),
  )
  expect(first).toEqual({
    ownerId: 7,
    ordinal: null,
    order: null,
    date: '2026-12-24',
    details: {
      setType: 'SINGLE',
      activityType: 'RUN',
      name: '周二间歇',
      trainTask: { kind: 'SINGLE', name: '持续跑', targetWeightKg: 20 },
    },
    correspondingTrainResultId: null,
  })
  expect(second!.details!.trainTask).not.toBe(first!.details!.trainTask)
})

test.each([
  [{ name: ' 节奏跑 ' }, '节奏跑'],
  [{ name: 'AI generated session', trainTask: { name: '间歇训练' }, purpose: '速度' }, '间歇训练'],
  [{ name: '', purpose: '恢复 ' }, '恢复'],
  [{}, '未命名的课'],
])('a copied session with %o is called %s', (details, name) => {
  expect(clipboardPlanName(details)).toBe(name)
})
