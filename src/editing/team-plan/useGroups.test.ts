/*
 * Runs `useGroups` on a real plan form and edited workout, without a dialog. The helper opens
 * three groups and reads each one's duration through `taskOf`; the tests then switch groups and
 * sports in different orders. They rely on a group without its own task using the one before it,
 * and on each sport's tasks being set aside when the sport changes.
 */
import { expect, test } from 'vitest'
import { reactive, ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { newPrescribedExercise } from '@/training/strength/prescription'
import { newPlanForm } from '../plan-edit/plan-form'
import { useEditedWorkout } from '../plan-edit/useEditedWorkout'
import { defaultQuickRun } from '../run/quick-run'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { newTeamForm } from './team-form'
import { useGroups } from './useGroups'

const runFor = (minutes: number): TrainTaskNode =>
  quickRunToTrainTask({ ...defaultQuickRun(), durationMinutes: minutes })!.task

/** A new session with the groups A, B and C, of which A is in the editor */
function open() {
  const planForm = reactive(newPlanForm('2026-12-28'))
  const workout = useEditedWorkout(planForm, {
    stored: null,
    isNew: true,
    isOwn: ref(false),
    exercises: [],
  })
  const form = reactive(newTeamForm())
  const session = { form: planForm, workout, currentTask: () => workout.task.value }
  const groups = useGroups(form, session, { isFit: () => true, onLeave: () => {} })
  // The first call makes A and B together, as a session has no groups or at least two; the second
  // adds C.
  groups.addGroup()
  groups.addGroup()
  const select = (name: string) => groups.select(form.groups.find((group) => group.name === name)!.id)
  const amounts = () =>
    form.groups.map((_, index) => groups.taskOf(index, workout.task.value)?.targetValue?.duration)
  return { workout, select, amounts }
}

test.each([
  ['stays open', []],
  ['is left for another', ['B']],
  ['is left for one that follows it', ['C']],
  ['is opened again', ['B', 'A']],
])(
  'each group has its own run again after another sport was tried, even if the group %s meanwhile',
  (_, selected) => {
    const { workout, select, amounts } = open()
    workout.run.value = { ...defaultQuickRun(), durationMinutes: 60 }
    select('B')
    workout.run.value = { ...defaultQuickRun(), durationMinutes: 40 }
    select('A')
    // C has no task of its own, so it repeats B's 40 minutes.
    expect(amounts()).toEqual(['PT1H', 'PT40M', 'PT40M'])

    // The groups react to the sport synchronously, so their runs are already set aside when the
    // next line selects another group.
    workout.changeSport('RIDE')
    selected.forEach(select)
    workout.changeSport('RUN')
    expect(amounts()).toEqual(['PT1H', 'PT40M', 'PT40M'])
    // Leaving A and returning makes the editor load A's stored run, so the 60 minutes must have
    // survived there too.
    select('C')
    select('A')
    expect([workout.editor.value, workout.task.value]).toMatchObject(['run', runFor(60)])
  },
)

test('each group’s strength exercises are in the quick editor', () => {
  const { workout, select } = open()
  workout.changeSport('STRENGTH')
  const plank = { ...newPrescribedExercise(), name: '平板支撑' }
  workout.strength.value = { exercises: [plank] }
  // Selecting B first stores the plank in A; B has no task, so A's is loaded into the editor.
  select('B')
  expect([workout.editor.value, workout.strength.value.exercises[0]?.name]).toEqual(['strength', '平板支撑'])
})
