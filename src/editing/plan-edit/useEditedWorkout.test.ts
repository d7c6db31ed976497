/*
 * Exercises the state of an edited workout without mounting a component: `open` pairs a reactive
 * form with the composable, and the tests then act through `run`, `strength`, `tree` and the
 * returned methods. They cover switching sports and editors, emptying the workout, and planned
 * weights. The session's name is updated by a watcher, so tests that expect a new name await
 * `nextTick` before they read the form.
 */
import { expect, test } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { defaultQuickRun } from '../run/quick-run'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { newPrescribedExercise } from '@/training/strength/prescription'
import { normalizedTask } from '../tree/stored-tree'
import { hasForeignTargets, newPlanForm } from './plan-form'
import { useEditedWorkout } from './useEditedWorkout'

/**
 * Intervals already have an amount, 8 × 400 metres, while a plain `defaultQuickRun()` still lacks
 * one.
 */
const intervals = { ...defaultQuickRun(), kind: 'INTERVAL' as const }
const { task, suggestedName } = quickRunToTrainTask(intervals)!
/** A workout that the quick editor can't show */
const uphill: TrainTaskNode = { ...task, description: '上坡' }

function open(
  stored: TrainTaskNode | null = null,
  { isOwn = true, isByCoach = false, name = '', description = '' } = {},
) {
  // Name and description must be in the form before `useEditedWorkout` runs, because it remembers
  // both at setup and later compares the form with them.
  const form = reactive({ ...newPlanForm('2026-12-28'), name, description })
  const session = { stored, isNew: !stored, isOwn: ref(isOwn), exercises: [], isByCoach }
  return { form, workout: useEditedWorkout(form, session) }
}
/** 8 × 400 米 */
const repsOf = (workout: ReturnType<typeof open>['workout']) => workout.task.value?.children?.[1]

test.each([
  ['a new run', null, 'run'],
  ['a stored run that the quick editor can show', task, 'run'],
  ['a run that the tree editor has saved', normalizedTask(task), 'run'],
  ['a run that only the tree editor can show', uphill, 'tree'],
])(
  '%s loses its paces when it becomes a ride, and gets them back when it becomes a run again',
  (_, stored, editor) => {
    // The run's version stays stored under its sport while the others are shown, so returning
    // restores both the editor and the workout instead of converting the ride back.
    const { form, workout } = open(stored)
    // Without an amount, nothing would be carried over to the ride.
    if (!stored) workout.run.value = intervals
    const before = workout.task.value
    expect(workout.editor.value).toBe(editor)

    workout.changeSport('RIDE')
    expect([form.activityType, workout.editor.value]).toEqual(['RIDE', 'tree'])
    expect(repsOf(workout)).toMatchObject({ repeatance: 8, children: [{ targetValue: { value: 400 } }, {}] })
    expect(hasForeignTargets(workout.task.value, 'RIDE')).toBe(false)

    workout.changeSport('STRENGTH')
    // Strength training takes nothing from a ride and has no version of its own yet, so it opens
    // its quick editor with an empty list.
    expect([workout.editor.value, workout.strength.value.exercises]).toEqual(['strength', []])
    workout.changeSport('RUN')
    expect(workout.editor.value).toBe(editor)
    expect(workout.task.value).toEqual(before)
  },
)

test('opening a stored session without a workout adds none', () => {
  const form = reactive(newPlanForm('2026-12-28'))
  // `isNew` is passed explicitly because `open` would derive true from the missing workout, and
  // the quick editor would then start a run.
  const workout = useEditedWorkout(form, { stored: null, isNew: false, isOwn: ref(true), exercises: [] })
  expect([workout.editor.value, workout.task.value]).toEqual(['tree', null])
})

test('a new run without an amount isn’t carried over to a ride', () => {
  const { workout } = open()
  workout.changeSport('RIDE')
  expect(workout.task.value).toBeNull()
})

test('a number of repeats in a session’s name follows the workout', async () => {
  // The first name equals the suggestion and is replaced as a whole, the second only has its 8
  // turned into 5, and the third contains no amount to update.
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

test('when intervals become a steady run, the name only changes once an amount is chosen', async () => {
  const { form, workout } = open(task, { name: suggestedName })
  // The steady run has no amount yet, so the watcher returns before it touches the name. The name
  // therefore still counts as untouched, and the 40 minutes below can replace it with the new
  // suggestion.
  workout.run.value = defaultQuickRun()
  await nextTick()
  expect([workout.lacksAmount.value, form.name]).toEqual([true, suggestedName])
  workout.run.value = { ...defaultQuickRun(), durationMinutes: 40 }
  await nextTick()
  expect(form.name).toBe(workout.quickResult.value!.suggestedName)
})

test.each([
  ['the coach’s session gets a name that fits the new one, and loses the coach’s description', true, ''],
  ['the runner’s own session keeps its name and description', false, '东门见'],
])(
  'once the workout is emptied, the quick editor starts a new one: %s',
  async (_, isByCoach, description) => {
    const { form, workout } = open(uphill, { isByCoach, name: '上坡', description: '东门见' })
    // The description on the task can't be shown in the quick editor, so the call is refused until
    // the tree is emptied.
    expect(workout.showQuickEditor()).toBe(false)
    // Setting the tree to null starts over: the run returns to its default, and for a coach's
    // session an untouched name and description are cleared.
    workout.tree.value = null
    expect([workout.showQuickEditor(), workout.editor.value, workout.lacksAmount.value]).toEqual([
      true,
      'run',
      true,
    ])
    workout.run.value = { ...workout.run.value, durationMinutes: 40 }
    await nextTick()
    expect(workout.isReplaced.value).toBe(true)
    expect([form.name, form.description]).toEqual([
      isByCoach ? workout.quickResult.value!.suggestedName : '上坡',
      description,
    ])
  },
)

test('a new strength session keeps its exercises while the runner looks at the tree editor', () => {
  const { workout } = open()
  workout.changeSport('STRENGTH')
  const chosen = { exercises: [newPrescribedExercise('深蹲')] }
  workout.strength.value = chosen
  // For a new session this only switches the editor; the tree stays null. Emptying it then leaves
  // `strength` alone, so the same exercises are there on return.
  workout.showTree()
  workout.tree.value = null
  expect([workout.showQuickEditor(), workout.strength.value]).toEqual([true, chosen])
})

test('planned weights that aren’t allowed on a past day can be removed in one press', () => {
  // `isOwn: false` stands for the past day here: weights may only be edited in the strength editor
  // of an own session, so 60 kg locks this one.
  const { workout } = open(null, { isOwn: false })
  workout.changeSport('STRENGTH')
  workout.strength.value = { exercises: [{ ...newPrescribedExercise('深蹲'), targetWeightKg: 60 }] }
  expect(workout.isLocked.value).toBe(true)
  workout.dropWeights()
  expect([workout.isLocked.value, workout.quickResult.value?.suggestedName]).toEqual([false, '力量 · 深蹲'])
})
