/*
 * Checks the conversion between the exercises of the quick editor and the stored tree, in both
 * directions. 400 random sessions are converted there and back, edited in one place, or given
 * something the editor can't show. Sessions written by hand then cover names, summaries and
 * limits. The tests go on drawing from the generator that made the sessions, so a further draw, or
 * leaving out a test, changes what later ones get.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../../service/random.ts'
import type { TrainTaskNode } from '@/lib/api/records'
import { normalizedTask } from '../tree/stored-tree'
import { strengthToTrainTask, trainTaskToStrength } from './conversion'
import {
  COMMON_EXERCISE_NAMES,
  newPrescribedExercise,
  prescribedExerciseSummary,
  validatePrescribedExercise,
  type PrescribedExercise,
} from '@/training/strength/prescription'

const squats = (changes: Partial<PrescribedExercise> = {}) => ({
  ...newPrescribedExercise('深蹲'),
  ...changes,
})
/**
 * Undefined if the session is refused.
 */
const treeOf = (...exercises: PrescribedExercise[]) => strengthToTrainTask({ exercises })?.task

// ---- Random sessions ----

const { whole, pick } = seededRandom(7)

/**
 * Stays within the limits, as each session must be convertible. Only the number of the chosen mode
 * is drawn: the tree doesn't store the other one, which comes back as its default, so a random
 * value there would break the round trip.
 */
function anyExercise(): PrescribedExercise {
  const exerciseId = pick([undefined, '0652', 'ssc-14'])
  return {
    ...newPrescribedExercise(pick([...COMMON_EXERCISE_NAMES, '单腿硬拉（每侧）', 'TRX row']), exerciseId),
    sets: whole(1, 12),
    ...(pick([true, false])
      ? { mode: 'REPS', reps: whole(1, 100) }
      : { mode: 'TIME', holdSeconds: whole(5, 600) }),
    restSeconds: pick([0, 30, 60, 90, whole(1, 600)]),
    targetWeightKg: pick([null, 0, whole(0, 100_000) / 100]),
  }
}
const anySession = () => Array.from({ length: whole(1, 12) }, anyExercise)
const sessions = Array.from({ length: 400 }, anySession)
/**
 * The tree doesn't store the ids of exercises, so they are made equal before comparing. A refused
 * session becomes an empty list, which matches none of the random ones.
 */
const withoutIds = (exercises: readonly PrescribedExercise[] = []) =>
  exercises.map((exercise) => ({ ...exercise, id: '' }))

test('a strength session set up in the quick editor opens there again unchanged, even after the tree editor has saved it', () => {
  for (const exercises of sessions) {
    const task = treeOf(...exercises)!
    // The second tree stands for the one that the tree editor has saved.
    for (const stored of [task, normalizedTask(task)]) {
      expect(withoutIds(trainTaskToStrength(stored)?.exercises)).toEqual(withoutIds(exercises))
    }
  }
})

test('a change of one exercise leaves the rest of the workout alone', () => {
  for (const exercises of sessions) {
    const task = treeOf(...exercises)!
    const { exercises: read } = trainTaskToStrength(task)!
    // The same change is made to the exercise and directly in the tree, where `repeatance` holds
    // the number of sets. Any other difference between the two would show up.
    const index = whole(0, read.length - 1)
    read[index] = { ...read[index]!, sets: 5 }
    task.children![index]!.repeatance = 5
    expect(treeOf(...read)).toEqual(task)
  }
})

/**
 * The node itself, then all nodes below it: the workout, its exercises and their sets.
 */
const nodesOf = (node: TrainTaskNode): TrainTaskNode[] => [node, ...(node.children ?? []).flatMap(nodesOf)]
/** What other clients, the coach and later versions may write into a workout */
const additions: ((node: TrainTaskNode) => void)[] = [
  (node) => (node.description = '膝盖不要内扣'),
  (node) => (node.id = 'node-7'),
  (node) => Object.assign(node, { tempo: { down: 3 } }),
  (node) => (node.trainingTargets = [{ type: 'REPS', value: 8 }]),
  (node) => (node.name = `${node.name} `),
  (node) => (node.repeatance = 13),
  (node) => (node.restSeconds = 0),
  (node) => (node.targetWeightKg = 20.125),
  (node) => (node.exerciseId = 652),
  (node) => (node.intensityValue = { intensityType: 'MAXIMUM_HEART_RATE', from: 60, to: 70 }),
  (node) => (node.children = [...(node.children ?? []), { name: '拉伸', targetType: 'FREE' }]),
]

test('a workout with anything that the quick editor can’t show isn’t opened there', () => {
  for (const exercises of sessions) {
    const task = treeOf(...exercises)!
    // The addition can hit the workout, an exercise or a set, and must be noticed on each.
    // `restSeconds: 0` is one because the converter leaves out a rest of 0, and a name with a
    // space at its end because names are trimmed.
    pick(additions)(pick(nodesOf(task)))
    expect(trainTaskToStrength(task)).toBeNull()
  }
})

// ---- Single sessions ----

test('a strength workout gets a name and a summary, and has between 1 and 12 exercises', () => {
  expect(strengthToTrainTask({ exercises: [squats()] })).toMatchObject({
    suggestedName: '力量 · 深蹲',
    summary: '1 个动作 · 共 3 组',
  })
  // The name is trimmed before it goes into the title, and 3 + 4 sets make 7.
  expect(strengthToTrainTask({ exercises: [squats({ name: ' 深蹲 ' }), squats({ sets: 4 })] })).toMatchObject(
    {
      suggestedName: '力量 · 深蹲等 2 个动作',
      summary: '2 个动作 · 共 7 组',
    },
  )
  // Half seconds are rounded up when the duration is written: 7.5 becomes 8.
  expect(treeOf(squats({ mode: 'TIME', holdSeconds: 7.5 }))).toMatchObject({
    children: [{ children: [{ targetValue: { duration: 'PT8S' } }] }],
  })
  expect(treeOf()).toBeUndefined()
  expect(treeOf(...Array.from({ length: 13 }, () => squats()))).toBeUndefined()
})

// The first fault found is the one reported: the row without a name also has 0 sets. Fields of the
// other mode aren't checked, so 0 repeats are fine in an exercise that is timed.
test.each<[string | null, Partial<PrescribedExercise>]>([
  [null, {}],
  [null, { name: '蹲'.repeat(80), mode: 'TIME', holdSeconds: 7.5, reps: 0, targetWeightKg: 62.05 }],
  ['给动作起个名字', { name: ' ', sets: 0 }],
  ['动作名最多 80 个字', { name: '蹲'.repeat(81) }],
  ['组数不对', { sets: 13 }],
  ['次数不对', { reps: 10.5 }],
  ['次数不对', { reps: NaN }],
  ['时长不对', { mode: 'TIME', holdSeconds: 601 }],
  ['休息时间不对', { restSeconds: -1 }],
  ['计划重量不对', { targetWeightKg: 20.125 }],
  ['计划重量不对', { targetWeightKg: 1000.5 }],
])('checking an exercise returns %s (null: no fault) if its changed fields are %o', (message, changes) => {
  const exercise = squats(changes)
  expect(validatePrescribedExercise(exercise)).toBe(message)
  // The converter must refuse exactly the exercises that the check finds fault with.
  expect(treeOf(exercise) === undefined).toBe(message !== null)
})

test('sets, repeats, weight and rest of an exercise are summed up in one line', () => {
  expect(prescribedExerciseSummary(squats({ targetWeightKg: 20 }))).toBe('3 组 × 10 次 · 20 kg · 休息 1 分钟')
  // A rest of 0 and a missing weight are left out of the line.
  expect(prescribedExerciseSummary(squats({ mode: 'TIME', holdSeconds: 90, restSeconds: 0 }))).toBe(
    '3 组 × 1 分 30 秒',
  )
})
