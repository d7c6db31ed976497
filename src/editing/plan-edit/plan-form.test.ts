import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import {
  changedTrainSet,
  hasForeignTargets,
  newPlanForm,
  newTrainSet,
  withoutForeignTargets,
  workoutFault,
} from './plan-form'

const pace = { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone: 'Z3' }
const run = (more: Partial<TrainTaskNode> = {}): TrainTaskNode => ({
  kind: 'SINGLE',
  name: '训练',
  intensityType: 'RUNNING_PACE',
  intensityValue: pace,
  trainingTargets: [{ type: 'TIME' }, { type: 'PACE', intensityValue: pace }],
  ...more,
})
const group = (name: string, ...children: TrainTaskNode[]): TrainTaskNode => ({
  kind: 'GROUP',
  name,
  children,
})

test.each([
  [null, '训练内容还没填完整'],
  [group('课', run(), group(' 冲刺 ')), '「冲刺」还是空的，填好每组跑什么才能保存'],
  [
    group('课', run({ intensityType: 'MAXIMUM_HEART_RATE', intensityValue: { from: 90, to: 80 } })),
    '心率上限不能低于下限',
  ],
  [group('课', run()), ''],
])('a workout is complete, or says what is missing', (task, fault) => {
  expect(workoutFault(task)).toBe(fault)
})

test('another sport takes the paces away, and nothing else', () => {
  const task = group('课', run({ restSeconds: 30 }))
  expect([hasForeignTargets(task, 'RUN'), hasForeignTargets(task, 'RIDE')]).toEqual([false, true])
  const [step] = withoutForeignTargets(task, 'RIDE').children!
  expect(step).toEqual({
    ...run({ restSeconds: 30 }),
    intensityType: 'NO_SET',
    intensityValue: null,
    trainingTargets: [{ type: 'TIME' }],
  })
})

test('a new session takes the suggested name; a changed one keeps every field that the form doesn’t know', () => {
  const form = { ...newPlanForm('2026-12-24'), name: ' ' }
  const created = newTrainSet({ form, task: run(), suggestedName: '6×1000m' }, 7)
  expect(created).toMatchObject({ ownerId: 7, details: { name: '6×1000m', setType: 'SINGLE' } })

  const details = { setType: 'GROUP', source: 'AI', slot: 'AM', paceRange: '4:00-4:10', mood: 'calm' }
  const plan = { id: 3, date: '2026-12-22', ordinal: 2, origin: 'coach', details }
  expect(changedTrainSet(plan, { form, task: run(), suggestedName: '6×1000m' }, true)).toMatchObject({
    ...plan,
    date: '2026-12-24',
    order: 2,
    strengthPrescriptionVersion: 1,
    details: { ...details, source: null, name: null },
  })
  const ride = changedTrainSet(plan, { form: { ...form, activityType: 'RIDE' }, task: run() }, false)
  expect(ride.details).toMatchObject({ slot: 'AM', paceRange: null })
})
