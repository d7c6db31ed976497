/*
 * Checks how planned sessions become exercise rows, first from workout trees and then from free
 * text. Small builders make the steps, `inSets` wraps a step in a group, and `textOf` joins each
 * row's name and prescription for comparison. The text cases use a workout that yields no rows,
 * since the text is read just in that case.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { strengthCircuitOf, strengthRowsOfSession } from './rows'

const reps = (name: string, value: number): TrainTaskNode => ({
  name,
  targetType: 'REPS',
  targetValue: { value },
})
const hold = (name: string, duration: string): TrainTaskNode => ({
  name,
  targetType: 'TIME',
  targetValue: { duration },
})
const squats = reps('深蹲', 12)
const plank = { ...hold('平板支撑', 'PT45S'), restSeconds: 30 }
const free = { name: '摆臂', targetType: 'FREE' }
const kilometre = { targetType: 'DISTANCE', targetValue: { value: 1, unit: 'KM' } }
/**
 * The group takes the step's name, and passing `{}` as fields leaves `repeatance` out, which is
 * read as one set.
 */
const inSets = (step: TrainTaskNode, fields: TrainTaskNode = { repeatance: 4 }): TrainTaskNode => ({
  name: step.name,
  ...fields,
  children: [step],
})

const textOf = (trainTask: TrainTaskNode | null, description?: string) =>
  strengthRowsOfSession({ trainTask, description }).map(({ name, prescription }) => `${name} ${prescription}`)

// A repeat count of 0 drops the whole dose, so the plank keeps just its rest. A step without reps
// or time shows its rounds or sets alone, and the unnamed one yields no row. In the last three
// cases a single unsuitable step or group empties the whole list.
test.each<[string, TrainTaskNode, string[]]>([
  [
    'rounds',
    { repeatance: 3, children: [squats, plank, free, { targetType: 'FREE' }] },
    ['深蹲 3 轮 × 12 次', '平板支撑 3 轮 × 45 秒 · 休息 30s', '摆臂 3 轮'],
  ],
  [
    'sets',
    {
      repeatance: 1,
      children: [inSets(squats), inSets(squats, {}), inSets(plank, { repeatance: 0 }), inSets(free)],
    },
    ['深蹲 4 × 12 次', '深蹲 1 × 12 次', '平板支撑 休息 30s', '摆臂 4 组'],
  ],
  ['a single round of steps', { repeatance: 1, children: [squats, plank] }, []],
  ['rounds with a run in them', { repeatance: 3, children: [squats, kilometre] }, []],
  ['sets of two steps', { children: [{ repeatance: 3, children: [squats, plank] }] }, []],
])('the exercises of a workout of %s are listed as $2', (_, workout, rows) => {
  expect(textOf(workout)).toEqual(rows)
})

// Y-T-W keeps its Y, because a leading letter is stripped only before a sign such as a full stop
// or before a space. The last text yields nothing: the dose precedes the name, 组 interrupts it,
// its digits are full-width, the name has one character, or there is no dose.
test.each([
  ['1. 深蹲 3×10 + 臀桥 3×12；平板支撑 3×45秒', ['深蹲 3×10', '臀桥 3×12', '平板支撑 3×45秒']],
  ['A. 俯卧撑 3x15\nY-T-W 3×10\n二、TRX划船：3×12 慢放', ['俯卧撑 3x15', 'Y-T-W 3×10', 'TRX划船 3×12 慢放']],
  ['深蹲 3×10；深蹲 2×8', ['深蹲 3×10']],
  ['3×10 深蹲。深蹲 3组×10次。深蹲 ３×１０。蹲 3×10。放松', []],
])('the exercises in the text "%s" are listed as %j', (description, rows) => {
  expect(textOf({ children: [squats] }, description)).toEqual(rows)
})

// The s in 40s is read as seconds, but the s of "slow" is not, because a letter follows it.
test('a dose keeps its unit', () => {
  const description = '侧桥 2×40s；行走弓步 2×25米；臀桥 3×12～15 次；提踵 3×12 slow'
  const doses = strengthRowsOfSession({ trainTask: { children: [squats] }, description }).map(
    ({ dose }) => dose,
  )
  expect(doses).toEqual(['2 × 40 秒', '2 × 25 米', '3 × 12～15 次', '3 × 12'])
})

test('a row keeps the dose apart from weight and notes, and has the move that shows the exercise', () => {
  const loaded = inSets({ ...squats, targetWeightKg: 62.5, restSeconds: 90, description: ' 慢下 ' })
  expect(strengthRowsOfSession({ trainTask: { children: [loaded] } })).toMatchObject([
    {
      dose: '4 × 12 次',
      weight: '62.5 kg',
      note: '休息 90s',
      detail: '慢下',
      move: { key: 'bodyweight-squat' },
    },
  ])
  expect(strengthRowsOfSession({ description: '平板支撑 3×1.5分钟' })).toMatchObject([
    { dose: '3 × 1.5 分钟', note: '' },
  ])
  // The name ends at the first digit, so 20kg goes into the note and not into `weight`; what
  // stands before and after the dose is joined there.
  expect(strengthRowsOfSession({ description: '单腿硬拉（每侧）20kg 3×8-10次，慢放' })).toMatchObject([
    { name: '单腿硬拉（每侧）', dose: '3 × 8-10 次', note: '20kg · 慢放', move: { key: 'single-leg-rdl' } },
  ])
})

// The id sits on the group and not on the step, which is where a list of sets is expected to carry
// it.
test('if no move is named like an exercise, the exercise’s id in the library decides which move shows it', () => {
  const seated = { ...inSets(reps('亚洲蹲', 10)), exerciseId: '3119' }
  expect(strengthRowsOfSession({ trainTask: { children: [seated] } })[0]!.move?.key).toBe('bodyweight-squat')
})

test('a circuit has its number of rounds and its description', () => {
  const circuit = { repeatance: 3, description: ' 组间休息90秒 ', children: [squats, plank] }
  expect(strengthCircuitOf(circuit)).toEqual({ rounds: 3, description: '组间休息90秒' })
  // A step with children of its own is no leaf, so this is no circuit despite its three rounds.
  expect(strengthCircuitOf({ ...circuit, children: [inSets(squats)] })).toBeNull()
})
