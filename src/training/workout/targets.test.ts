/*
 * Checks how targets are read from workout steps and how whole workouts are summed up, from a
 * single amount to the card of a session. Small builders make the steps and groups, which the
 * cases combine into trees. The same tree is often read in more than one way, to show that the
 * activity type or the grouping changes the result.
 */
import { describe, expect, it } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { sessionCardSummary } from '../session/card'
import {
  isNonDistanceLeaf,
  normalizeTrainTarget,
  primaryTarget,
  strengthExercisesFromTask,
  structureText,
  taskDistanceKm,
  taskDurationSeconds,
  taskTargetText,
  toTargetFields,
  trainTaskShape,
} from './targets'
import { treeDistanceKm } from './walk'

const distance = (value: number, unit = 'M', more: TrainTaskNode = {}): TrainTaskNode => ({
  targetType: 'DISTANCE',
  targetValue: { value, unit },
  ...more,
})
const time = (duration: string, more: TrainTaskNode = {}): TrainTaskNode => ({
  targetType: 'TIME',
  targetValue: { duration },
  ...more,
})
const reps = (value: number, more: TrainTaskNode = {}): TrainTaskNode => ({
  targetType: 'REPS',
  targetValue: { value },
  ...more,
})
/**
 * A list of exercises or a plain sequence is a group that is done once.
 */
const group = (repeatance: number, children: TrainTaskNode[], more: TrainTaskNode = {}): TrainTaskNode => ({
  repeatance,
  children,
  ...more,
})

describe('the target of a step', () => {
  // The later cases leave out the type, which must then follow from the duration or the unit. In
  // the one with a list, the distance of 0 is passed over in favour of the repetitions.
  it.each([
    [distance(400), '400 米'],
    [distance(1500), '1.5 公里'],
    [time('PT90S'), '1 分 30 秒'],
    [reps(12), '12 次'],
    [{ targetType: 'LOAD', targetValue: { value: 60 } }, '60 TL'],
    [{ targetValue: { duration: 'PT1H' } }, '1 小时'],
    [{ targetValue: { value: 2, unit: 'km' } }, '2 公里'],
    [
      {
        trainingTargets: [
          { type: 'DISTANCE', value: 0 },
          { type: 'REPS', targetValue: { value: 8 } },
        ],
      },
      '8 次',
    ],
    [distance(0), null],
    [time('PT0S'), null],
    [{ targetType: 'FREE', targetValue: { any: 0 } }, null],
    [{}, null],
    [null, null],
  ])('%j as text: %s', (node, text) => {
    expect(taskTargetText(node)).toBe(text)
    // Text and target must be missing together: an amount of 0 has neither.
    expect(primaryTarget(node) === null).toBe(text === null)
  })

  it('may have its number stored as text, but is rejected without a valid amount', () => {
    expect(normalizeTrainTarget('DISTANCE', { value: '5', unit: 'm' })).toEqual({
      targetType: 'DISTANCE',
      value: 5,
      unit: 'M',
    })
    // Durations must be text such as "PT60S"; a plain number isn't taken as seconds.
    expect(normalizeTrainTarget('TIME', { duration: 60 })).toBeNull()
    expect(normalizeTrainTarget('REPS', { value: 'many' })).toBeNull()
  })

  it('counts once for each repeat in the distance of a workout', () => {
    // 4 × (1 km + 0.5 km) = 6 km.
    expect(treeDistanceKm(group(4, [distance(1, 'KM'), distance(500)]))).toBe(6)
    // A repeat count of 0 is treated as 1, and the step planned by time adds no distance: 2 × 0.4
    // km = 0.8 km.
    expect(treeDistanceKm(group(0, [group(2, [distance(400)]), time('PT5M')]))).toBe(0.8)
    expect([taskDistanceKm(distance(400)), taskDurationSeconds(distance(400))]).toEqual([0.4, null])
  })

  it('is the first of several that has an amount, or else the first of all', () => {
    const targets = [
      { type: 'TIME', duration: 'PT0S' },
      { type: 'REPS', value: 5 },
    ]
    expect(toTargetFields(targets)).toEqual({
      targetType: 'REPS',
      targetValue: { targetType: 'REPS', value: 5 },
    })
    // With the repetitions cut off, the list holds just a time of 0 seconds, and its type is still
    // kept.
    expect(toTargetFields(targets.slice(0, 1))).toMatchObject({ targetType: 'TIME' })
    expect(toTargetFields([])).toEqual({ targetType: 'FREE', targetValue: { targetType: 'FREE', any: 0 } })
  })
})

describe('strength exercises', () => {
  const squats = reps(12, { name: '深蹲', restSeconds: 30 })
  const plank = time('PT45S', { name: ' 平板支撑 ' })
  // The last step has no name, so it is missing from the exercises below. The rest between rounds
  // comes from the number in the description.
  const circuit = group(3, [squats, plank, reps(5)], { description: '轮间休息 90 秒' })

  it('of a circuit are read with the number of rounds', () => {
    expect(strengthExercisesFromTask(circuit)).toEqual({
      exercises: [
        { name: '深蹲', sets: 3, reps: 12, restS: 30 },
        { name: '平板支撑', sets: 3, durationS: 45 },
      ],
      rounds: 3,
      roundRestS: 90,
    })
    // One step with a distance is enough to reject the whole circuit.
    expect(strengthExercisesFromTask(group(3, [squats, distance(400)]))).toBeNull()
    // Done once, the group is read as a list, whose entries must be groups with one step each;
    // these are bare steps.
    expect(strengthExercisesFromTask(group(1, [squats, plank]))).toBeNull()
  })

  it('of a list are read with the sets of each', () => {
    // The first group brings its own name, and the second takes that of its step. The empty name
    // of the third isn't replaced by 深蹲, so that group is dropped and 4 + 3 = 7 sets remain.
    const list = group(1, [
      group(4, [reps(8)], { name: '硬拉' }),
      group(3, [plank]),
      group(2, [squats], { name: '' }),
    ])
    expect(strengthExercisesFromTask(list)).toEqual({
      exercises: [
        { name: '硬拉', sets: 4, reps: 8 },
        { name: '平板支撑', sets: 3, durationS: 45 },
      ],
    })
    expect(trainTaskShape(list, { activityType: 'strength' })).toMatchObject({
      shape: 'strength',
      headline: '2 个动作 · 共 7 组',
      short: '7 组',
      setCount: 7,
    })
  })

  it('count as strength training if the type is OTHER, but not if it is RUN', () => {
    expect(trainTaskShape(circuit, { activityType: 'OTHER' })).toMatchObject({
      headline: '3 轮 × 2 个动作 · 轮间休 1 分 30 秒',
      short: '3 轮',
      setCount: 3,
    })
    // The same tree becomes 3 repeats instead of 3 rounds, because exercises aren't looked for in
    // a run.
    expect(trainTaskShape(circuit, { activityType: 'RUN' }).shape).toBe('interval')
  })

  it('are only steps that ask for neither a distance nor a training load', () => {
    // A distance of 0 has no usable amount but still asks for a distance, as does a unit of km
    // under the type TIME. A step without any target passes.
    const leaves = [
      reps(5),
      {},
      distance(0),
      { targetType: 'TIME', targetValue: { unit: 'km' } },
      { targetType: 'LOAD' },
    ]
    expect(leaves.map(isNonDistanceLeaf)).toEqual([true, true, false, false, false])
  })
})

describe('the shape of a run', () => {
  const recovery = distance(200, 'M', { name: '慢跑恢复' })

  it('is an interval session if it has exactly one block of repeats', () => {
    // The warm-up stands outside the block, so it is missing from the headline but present in the
    // structure text.
    const tree = group(1, [time('PT10M', { name: '热身' }), group(6, [distance(400), recovery])])
    expect(trainTaskShape(tree, { activityType: 'RUN' })).toMatchObject({
      shape: 'interval',
      headline: '6 × 400 米 · 休息 200 米',
      short: '6 × 400 米',
      setCount: 6,
      interval: { repeats: 6, recovery },
    })
    expect(structureText(tree)).toBe('(10 分钟 + 6 × (400 米 + 恢复 200 米))')
    // 加速 contains no digit, so there is no amount to show and the count of sets stands alone.
    expect(trainTaskShape(group(5, [{ name: '加速' }])).short).toBe('5 组')
    // The part of the name before the @ serves as the amount when a step has no target.
    expect(trainTaskShape(group(5, [{ name: '400m@90s' }, distance(1000)])).short).toBe(
      '5 × (400 米 + 1 公里)',
    )
  })

  it('is plain if it has several blocks of repeats', () => {
    const block = group(2, [distance(400)])
    // With two blocks of repeats, neither is chosen as the interval.
    expect(trainTaskShape(group(1, [block, block]))).toMatchObject({
      shape: 'plain',
      headline: null,
      setCount: 0,
    })
  })
})

describe('the card of a session', () => {
  it('says what, how much, how fast and why', () => {
    // The purpose is expected as the title instead of the name, the pace range with its faster end
    // first, and the reason out of the JSON in the description. `recoveryStep` is declared below,
    // which works because this callback runs after the `describe` body has finished.
    const trainTask = group(6, [distance(400), recoveryStep()], { description: '{"why":"提速"}' })
    expect(
      sessionCardSummary({
        name: 'AI generated session',
        purpose: ' 间歇 ',
        activityType: 'RUN',
        paceRange: '4:10-4:00',
        trainTask,
      }),
    ).toEqual({ title: '间歇', target: '6 × 400 米', pace: '4:00–4:10', why: '提速' })
  })

  it('has the kind of conditioning as its title, and is empty without details', () => {
    expect(sessionCardSummary({ activityType: 'OTHER', conditioningKind: 'CORE' }).title).toBe('核心')
    expect(sessionCardSummary({ trainTask: distance(5, 'KM') }).target).toBe('5 公里')
    expect(sessionCardSummary(null)).toEqual({ title: null, target: null, pace: null, why: null })
  })

  const recoveryStep = () => time('PT1M', { name: '休息' })
})
