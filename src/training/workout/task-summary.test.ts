/*
 * Checks how the tree of a workout becomes a flat list of groups and steps, and how the target,
 * weight and rest of a step are worded. Small builders make the trees, and tables pair each tree
 * with the text expected from it. Nothing is mocked, so zone names and units come from the real
 * modules.
 */
import { expect, test } from 'vitest'
import type { TaskTrainingTarget, TrainTaskNode } from '@/lib/api/records'
import { isStepLine, stepName, stepRest, stepTargetText, stepWeight, taskSummaryLines } from './task-summary'

/**
 * `more` is spread last, so that a case can replace the free target. The `targetType` key is what
 * makes `taskSummaryLines` take the node for a step.
 */
const step = (name: string, more: TrainTaskNode = {}): TrainTaskNode => ({
  name,
  targetType: 'FREE',
  ...more,
})
/**
 * Leaves out the `targetType` key altogether: even an undefined one would turn the node into a
 * step.
 */
const group = (name: string | null, children: TrainTaskNode[], repeatance?: number): TrainTaskNode => ({
  name,
  children,
  repeatance,
})

const steps = [step('快'), step('慢')]

// The depth shows whether a group was left out: its children then stay at 0 instead of moving to
// 1.
test.each<[string, TrainTaskNode, string[]]>([
  ['an outer group named like the session is left out', group(' 间歇 ', steps), ['0 快', '0 慢']],
  [
    'an outer group with a placeholder as its name is left out',
    group('AI Generated Session', steps, 1),
    ['0 快', '0 慢'],
  ],
  [
    'two such groups, one inside the other, are both left out',
    group('', [group('间歇', steps)]),
    ['0 快', '0 慢'],
  ],
  [
    'a repeated group is listed, even if it is named like the session',
    group('间歇', steps, 2),
    ['0 间歇 ×2', '1 快', '1 慢'],
  ],
  [
    'a group with a name of its own is listed',
    group('', [group('热身', steps), step('跑')]),
    ['0 热身 ×1', '1 快', '1 慢', '0 跑'],
  ],
  [
    'an unnamed group inside another one is called 训练组',
    group('课', [group(null, [])]),
    ['0 课 ×1', '1 训练组 ×1'],
  ],
  ['an unnamed step is called 训练', step(''), ['0 训练']],
])('in the list of groups and steps, %s', (_, task, lines) => {
  const read = taskSummaryLines(task, '间歇').map((line) =>
    isStepLine(line)
      ? `${line.depth} ${stepName(line.task)}`
      : `${line.depth} ${line.name} ×${line.repeatance}`,
  )
  expect(read).toEqual(lines)
})

test('a step without a zone has the intensity that its group is named after, but a recovery counts as recovery', () => {
  // The step's name is no zone name and its intensity has no zone, so the group decides: 最大摄氧量强度
  // is Z5, which is `interval`.
  const work = step('训练', { intensityValue: { mode: 'ABSOLUTE', from: 230, to: 235 } })
  const lines = taskSummaryLines(group('最大摄氧量强度', [work, step('恢复')], 4), '')
  expect(lines.slice(1)).toMatchObject([{ intensity: 'interval' }, { intensity: 'recovery' }])
})

const withTargets = (...trainingTargets: TaskTrainingTarget[]) => step('', { trainingTargets })

// Zero repetitions and an unlisted type such as SWIM leave no text, and an open range keeps its
// gap, as in "70-%". The cases built with `step` have no list of targets and use the step's own
// `targetType`.
test.each<[string, TrainTaskNode]>([
  ['4:00', withTargets({ type: 'TIME', targetValue: { duration: 'PT4M' } })],
  ['1:05:00', withTargets({ type: 'TIME', duration: 'PT1H5M' })],
  ['400 米', withTargets({ type: 'DISTANCE', targetValue: { value: 0.4, unit: 'KM' } })],
  ['800 米 · 5 次', withTargets({ type: 'DISTANCE', value: 800, unit: 'M' }, { type: 'REPS', value: 5 })],
  ['负荷 60', withTargets({ type: 'LOAD', value: 60 }, { type: 'REPS', value: 0 }, { type: 'SWIM' })],
  ['70-%', withTargets({ type: 'HEART_RATE_PERCENT', intensityValue: { from: 70 } })],
  ['阈值强度', withTargets({ type: 'PACE', zone: 'Z3', intensityValue: { intensityType: 'RUNNING_PACE' } })],
  [
    '3:53–3:58/公里',
    withTargets({
      type: 'PACE',
      intensityValue: { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 233, to: 238 },
    }),
  ],
  ['240', withTargets({ type: 'PACE', intensityValue: { from: 240 }, value: 250 })],
  ['4 分钟', step('', { targetType: 'TIME', targetValue: { duration: 'PT4M' } })],
  ['5 公里', step('', { targetType: 'DISTANCE', targetValue: { value: 5, unit: 'KM' } })],
  ['', step('', { targetType: 'LOAD', targetValue: { value: 60 } })],
  ['', step('随便跑')],
  ['自由训练', step('')],
])('the target of a step is shown as "%s"', (text, task) => {
  expect(stepTargetText(task)).toBe(text)
})

test('a weight of 0 kg is shown, a rest of 0 seconds isn’t', () => {
  // A missing weight must stay distinct from 0, so a check for truthiness wouldn't do for weights,
  // while it does for rests.
  expect([stepWeight({ targetWeightKg: 0 }), stepWeight({})]).toEqual(['0 kg', ''])
  expect([stepRest({ restSeconds: 90 }), stepRest({ restSeconds: 0 })]).toEqual(['休息 1 分 30 秒', ''])
})
