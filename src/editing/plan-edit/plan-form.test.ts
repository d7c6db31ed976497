/*
 * Checks the plain functions behind the dialog: finding faults in a workout, removing targets of
 * another sport, and building the session to be sent. `newTrainSet` starts from the form and
 * perhaps a shared template, whereas `changedTrainSet` starts from the stored session. Many cases
 * concern notes such as pace text, category and purpose, which must go once they no longer fit the
 * workout.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import {
  changedTrainSet,
  hasForeignTargets,
  needsAmount,
  newPlanForm,
  newTrainSet,
  withoutForeignTargets,
  workoutFault,
} from './plan-form'

const pace = { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone: 'Z3' }
/**
 * The pace is both on the step and in its list of targets, so removing it has to clear both
 * places.
 */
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

// 90 to 80 fails on the order of the limits. 150 to 160 is in order, so it gets as far as the
// check against 100. The group name is given with spaces to show that the message trims it.
test.each([
  [null, '训练内容还没填完整'],
  [group('课', run(), group(' 冲刺 ')), '「冲刺」还是空的，填好每组跑什么才能保存'],
  [
    group('课', run({ intensityType: 'MAXIMUM_HEART_RATE', intensityValue: { from: 90, to: 80 } })),
    '心率上限不能低于下限',
  ],
  [
    run({ intensityType: 'MAXIMUM_HEART_RATE', intensityValue: { from: 150, to: 160 } }),
    '最大心率百分比不能超过 100%',
  ],
  [group('课', run()), ''],
])('checking a workout returns $1 (empty: no fault)', (task, fault) => {
  expect(workoutFault(task)).toBe(fault)
})

test('changing the sport removes the running paces and nothing else', () => {
  const task = group('课', run({ restSeconds: 30 }))
  expect([hasForeignTargets(task, 'RUN'), hasForeignTargets(task, 'RIDE')]).toEqual([false, true])
  // The surrounding group has no intensity of its own; the step inside is reached by recursion. It
  // loses the pace in both places but keeps its rest and the time target.
  const [step] = withoutForeignTargets(task, 'RIDE').children!
  expect(step).toEqual({
    ...run({ restSeconds: 30 }),
    intensityType: 'NO_SET',
    intensityValue: null,
    trainingTargets: [{ type: 'TIME' }],
  })
})

test('a new session without a name takes the suggested one; a changed session keeps fields that this client doesn’t know', () => {
  const form = { ...newPlanForm('2026-12-24'), name: ' ' }
  const created = newTrainSet({ form, task: run(), suggestedName: '6×1000m' }, 7)
  expect(created).toMatchObject({ ownerId: 7, details: { name: '6×1000m', setType: 'SINGLE' } })

  const details = { setType: 'GROUP', source: 'AI', slot: 'AM', paceRange: '4:00-4:10', mood: 'calm' }
  // `origin` and `mood` stand for fields that the form doesn't have. There is no `order`, so the
  // result takes the 2 from `ordinal`.
  const plan = { id: 3, date: '2026-12-22', ordinal: 2, origin: 'coach', details }
  // The blank name becomes null, because the suggestion only counts for new sessions. The pace
  // text stays since there is no stored workout to compare with.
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

test('the pace text stays if only the repeats change, and is cleared if a step gets another pace', () => {
  const form = newPlanForm('2026-12-24')
  // The number of repeats is on the group, while the pace text depends only on the paces and zones
  // of the steps, so going from 4 to 5 repeats leaves it alone.
  const reps = (repeatance: number, more = {}) => ({ ...group('主课', run(more)), repeatance })
  const details = { activityType: 'RUN', paceRange: '4:08-4:11', trainTask: reps(4) }
  const wordsAfter = (task: TrainTaskNode) =>
    changedTrainSet({ id: 3, date: '2026-12-24', details }, { form, task }, false).details!.paceRange
  const own = { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 270, to: 280 }
  expect([reps(5), reps(4, { intensityValue: own })].map(wordsAfter)).toEqual(['4:08-4:11', null])
})

test('a new run needs an amount as long as it has only the default minute', () => {
  const tasks = [1, 30].map((minutes) =>
    run({ targetType: 'TIME', targetValue: { duration: `PT${minutes}M` } }),
  )
  // Without the list of targets, the duration is given only by `targetValue`: 60 seconds equals
  // the default, 1800 doesn't.
  const told = tasks.map(({ trainingTargets: _, ...task }) => needsAmount(task, 'RUN'))
  expect(told).toEqual([true, false])
})

test('a session taken over from a shared one loses the pace text when its paces change, and the drills when its sport does', () => {
  const template = {
    name: '间歇',
    purpose: '速度',
    paceRange: '4:08-4:11',
    planAuxiliary: [{ name: '高抬腿' }],
    raceGoalId: 7,
    trainTask: run(),
  }
  const takenOver = (activityType: string, task = run()) =>
    newTrainSet({ form: { ...newPlanForm('2026-12-24'), activityType }, task, template }, 7).details
  expect(takenOver('RUN')).toMatchObject({ purpose: '速度', paceRange: '4:08-4:11', planAuxiliary: [{}] })
  // Only a fixed set of fields is copied from a template, and the race goal isn't among them.
  expect(takenOver('RUN')).not.toHaveProperty('raceGoalId')
  expect(takenOver('RUN', run({ intensityValue: { ...pace, zone: 'Z2' } }))).toMatchObject({
    paceRange: null,
  })
  // After a change of sport nothing is copied from the template, so the field is absent rather
  // than null.
  expect(takenOver('RIDE')).not.toHaveProperty('planAuxiliary')
})

/**
 * Clears the targets that `run` would add, as they would still hold its Z3 pace beside the zone
 * given here.
 */
const part = (name: string, km: number, zone: string) =>
  run({
    name,
    targetType: 'DISTANCE',
    targetValue: { targetType: 'DISTANCE', value: km, unit: 'KM' },
    intensityValue: { ...pace, zone } as TrainTaskNode['intensityValue'],
    trainingTargets: undefined,
  })
const repeats = (count: number, km: number) => ({
  ...group('主课', part('', km, 'Z6')),
  repeatance: count,
})
const easy = part('', 8, 'Z2')

// Category and purpose depend on the pairs of "repeated or not" and zone in the main steps.
// Distance and number of repeats aren't compared, so 8 to 12 km or 8 to 6 repeats keeps them,
// while going from Z2 to Z4 clears them.
test.each<[string, TrainTaskNode, TrainTaskNode, boolean]>([
  ['a longer run', easy, part('', 12, 'Z2'), true],
  ['an easy run with strides', easy, group('', easy, repeats(6, 0.1)), true],
  [
    'a run with strides and another warm-up',
    group('', part('热身', 1, 'Z2'), easy, repeats(6, 0.1)),
    group('', part('热身', 2, 'Z1'), easy, repeats(6, 0.1)),
    true,
  ],
  ['fewer repeats', repeats(8, 0.4), repeats(6, 0.4), true],
  ['intervals', easy, group('', part('热身', 2, 'Z2'), repeats(8, 0.4)), false],
  ['a faster run', easy, part('', 8, 'Z4'), false],
])('a session that becomes %s keeps its kind and purpose: $3', (_, before, after, isKept) => {
  const details = { activityType: 'RUN', category: '有氧', purpose: '长距离耐力', trainTask: before }
  const plan = { id: 3, date: '2026-12-24', details }
  const changed = changedTrainSet(plan, { form: newPlanForm(plan.date), task: after }, false)
  const { category, purpose } = isKept ? details : { category: null, purpose: null }
  expect(changed.details).toMatchObject({ category, purpose })
})

test('a run that becomes a ride loses its drills and isn’t a key session any more', () => {
  const details = { planAuxiliary: [{ name: '高抬腿' }], planKeySession: true, planCoach: { why: '速度' } }
  // The stored details name no sport, which counts as a run, so choosing a ride is a change.
  const plan = { id: 3, date: '2026-12-24', details: { ...details, trainTask: run() } }
  const form = { ...newPlanForm(plan.date), activityType: 'RIDE' }
  // The cleared notes are written as null because the result is spread over the stored details,
  // where an omitted field would keep its old value.
  expect(changedTrainSet(plan, { form, task: run() }, false).details).toMatchObject({
    planAuxiliary: null,
    planKeySession: null,
    planCoach: {},
  })
})
