/*
 * Checks that repeats count in full, both in the totals and in the visits of the walk. The first
 * test compares four ways to get a distance, two from the walk and two from the session's display.
 * The second runs the walk in both of its modes on one workout.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { buildSessionDisplay } from '../session/display'
import { sessionTotalKm } from '../session/texts'
import { completeTotals, treeDistanceKm, walkWorkout } from './walk'

const run = (name: string, value: number): TrainTaskNode => ({
  name,
  targetType: 'DISTANCE',
  targetValue: { value, unit: 'M' },
})
/**
 * One round is 600 m, so six rounds make 3.6 km.
 */
const reps = { name: '主训练', repeatance: 6, children: [run('训练', 400), run('慢跑恢复', 200)] }
const open = { name: '放松', targetType: 'FREE' }

// The last number is the session's `distanceKm`, which can be lower: 2 + 6 × 0.4 = 4.4 km without
// the recoveries, against 2 + 6 × 0.6 = 5.6 km with them.
test.each<[string, TrainTaskNode[], (number | undefined)[]]>([
  ['repeats and recoveries', [run('热身', 2000), reps], [5.6, 5.6, 5.6, 4.4]],
  ['a step without an amount', [run('热身', 2000), reps, open], [5.6, undefined, 5.6, 4.4]],
  ['a group without steps', [run('热身', 2000), { repeatance: 3, children: [] }], [2, undefined, 2, 2]],
  ['repeats within repeats', [{ repeatance: 2, children: [reps] }], [7.2, 7.2, 7.2, 7.2]],
])(
  'the distance of a workout with %s counts every repeat, and is only called complete if every part has an amount',
  (_, children, km) => {
    const task = { children }
    const session = buildSessionDisplay({ trainTask: task })
    const counted = [
      treeDistanceKm(task),
      completeTotals(task)?.km,
      sessionTotalKm(session),
      session.distanceKm,
    ]
    // Rounding removes floating-point noise, and `value &&` lets undefined through, which stands
    // for an incomplete total.
    expect(counted.map((value) => value && Number(value.toFixed(6)))).toEqual(km)
  },
)

test('each step is visited once with its number of repeats, or once in every round', () => {
  const visited = (everyRound: boolean) => {
    const steps: string[] = []
    const task = { children: [run('热身', 2000), { ...reps, repeatance: 2, name: '阈值强度' }] }
    walkWorkout(
      task,
      ({ node, times, zone }) => {
        // `join` writes an undefined zone as empty text, hence the space at the end of "热身 1 ".
        steps.push([node.name, times, zone].join(' '))
      },
      { everyRound },
    )
    return steps
  }
  expect(visited(false)).toEqual(['热身 1 ', '训练 2 Z3', '慢跑恢复 2 Z3'])
  expect(visited(true)).toEqual(['热身 1 ', '训练 1 Z3', '慢跑恢复 1 Z3', '训练 1 Z3', '慢跑恢复 1 Z3'])
})
