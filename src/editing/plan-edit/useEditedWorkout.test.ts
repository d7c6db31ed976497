import { expect, test } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { defaultQuickRun } from '../run/quick-run'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { newPrescribedExercise } from '@/training/strength/prescription'
import { normalizedTask } from '../tree/stored-tree'
import { hasForeignTargets, newPlanForm } from './plan-form'
import { useEditedWorkout } from './useEditedWorkout'

const intervals = { ...defaultQuickRun(), kind: 'INTERVAL' as const }
const { task, suggestedName } = quickRunToTrainTask(intervals)!
/** One that no quick editor holds */
const uphill: TrainTaskNode = { ...task, description: '上坡' }

function open(stored: TrainTaskNode | null = null, { isOwn = true, name = '' } = {}) {
  const form = reactive({ ...newPlanForm('2026-12-28'), name })
  const session = { stored, isNew: !stored, isOwn: ref(isOwn), exercises: [] }
  return { form, workout: useEditedWorkout(form, session) }
}
/** 8 × 400 米 */
const repsOf = (workout: ReturnType<typeof open>['workout']) => workout.task.value?.children?.[1]

test.each([
  ['a new run', null, 'run'],
  ['a stored one that the quick editor holds', task, 'run'],
  ['the same as the tree editor wrote it', normalizedTask(task), 'run'],
  ['one with more to it', uphill, 'tree'],
])('%s becomes a ride without its paces, and comes back whole', (_, stored, editor) => {
  const { form, workout } = open(stored)
  if (!stored) workout.run.value = intervals
  const before = workout.task.value
  expect(workout.editor.value).toBe(editor)

  workout.changeSport('RIDE')
  expect([form.activityType, workout.editor.value]).toEqual(['RIDE', 'tree'])
  expect(repsOf(workout)).toMatchObject({ repeatance: 8, children: [{ targetValue: { value: 400 } }, {}] })
  expect(hasForeignTargets(workout.task.value, 'RIDE')).toBe(false)

  workout.changeSport('STRENGTH')
  expect([workout.editor.value, workout.strength.value.exercises]).toEqual(['strength', []])
  workout.changeSport('RUN')
  expect(workout.editor.value).toBe(editor)
  expect(workout.task.value).toEqual(before)
})

test('a stored session without a workout gets none by being opened', () => {
  const form = reactive(newPlanForm('2026-12-28'))
  const workout = useEditedWorkout(form, { stored: null, isNew: false, isOwn: ref(true), exercises: [] })
  expect([workout.editor.value, workout.task.value]).toEqual(['tree', null])
})

test('a run that nobody has set yet leaves the ride to begin anew', () => {
  const { workout } = open()
  workout.changeSport('RIDE')
  expect(workout.task.value).toBeNull()
})

test('a name follows the workout as far as it tells of it', async () => {
  const names = [suggestedName, '周二间歇 8 × 400 米', '周二间歇']
  const opened = names.map((name) => open(task, { name }))
  for (const { workout } of opened) {
    workout.run.value = {
      ...workout.run.value,
      segments: [{ ...workout.run.value.segments[0]!, repeats: 5 }],
    }
  }
  await nextTick()
  expect(opened.map(({ form }) => form.name)).toEqual([
    suggestedName.replace('8', '5'),
    '周二间歇 5 × 400 米',
    '周二间歇',
  ])
})

test('a name waits for the amount of a run that has just become a steady one', async () => {
  const { form, workout } = open(task, { name: suggestedName })
  workout.run.value = defaultQuickRun()
  await nextTick()
  expect([workout.lacksAmount.value, form.name]).toEqual([true, suggestedName])
  workout.run.value = { ...defaultQuickRun(), durationMinutes: 40 }
  await nextTick()
  expect(form.name).toBe(workout.quickResult.value!.suggestedName)
})

test('planned weights that stand in the way of a past day are taken off at once', () => {
  const { workout } = open(null, { isOwn: false })
  workout.changeSport('STRENGTH')
  workout.strength.value = { exercises: [{ ...newPrescribedExercise('深蹲'), targetWeightKg: 60 }] }
  expect(workout.isLocked.value).toBe(true)
  workout.dropWeights()
  expect([workout.isLocked.value, workout.quickResult.value?.suggestedName]).toEqual([false, '力量 · 深蹲'])
})
