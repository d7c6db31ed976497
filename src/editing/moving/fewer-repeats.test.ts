/*
 * Checks which block of repeats loses one, when none may be dropped, and that the rest of the
 * session survives. The small builders below make the task trees: a workout is a group run once
 * around its steps and blocks.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { withFewerRepeats } from './fewer-repeats'

const step = (name: string): TrainTaskNode => ({ kind: 'SINGLE', name })
/**
 * Two childless steps inside make this a block of repeats as soon as the count is above one.
 */
const block = (repeatance: number): TrainTaskNode => ({
  kind: 'GROUP',
  repeatance,
  children: [step('快'), step('慢')],
})
const workout = (...children: TrainTaskNode[]): TrainTaskNode => ({ kind: 'GROUP', repeatance: 1, children })

// Only the first block counts: with two and then six repeats, the search stops at the two, which
// is already the minimum, and the result is null.
test.each([
  [
    'five repeats between warm-up and cool-down become four',
    workout(step('热身'), block(5), step('放松')),
    4,
  ],
  ['three repeats without a warm-up become two', block(3), 2],
  ['3.6 repeats count as four and become three', workout(block(3.6)), 3],
  ['two repeats stay, and so does a later block of six', workout(block(2), block(6)), null],
  ['a steady run stays as it is', workout(step('跑')), null],
])('dropping a repeat: %s', (_, trainTask, left) => {
  expect(withFewerRepeats({ trainTask })?.left ?? null).toBe(left)
})

test('a circuit loses a round, but a list of exercises no set', () => {
  const squats = { name: '深蹲', targetType: 'REPS', targetValue: { targetType: 'REPS', value: 8 } }
  const sets: TrainTaskNode = { kind: 'GROUP', name: '深蹲', repeatance: 5, children: [squats] }
  const left = (trainTask: TrainTaskNode) => withFewerRepeats({ activityType: 'STRENGTH', trainTask })?.left
  // Two different exercises directly inside a repeated group form a circuit, so four rounds become
  // three.
  expect(left({ kind: 'GROUP', repeatance: 4, children: [squats, { ...squats, name: '弓步' }] })).toBe(3)
  expect(left(workout(sets, sets))).toBeUndefined()
})

test('dropping a repeat changes only the block of repeats and the name of the session', () => {
  const [warmup, cooldown] = [step('热身'), step('放松')]
  // The extra group around the block is run once, so the search has to pass through it to reach
  // the ten repeats.
  const trainTask = workout(warmup, workout(block(10)), cooldown)
  const { details } = withFewerRepeats({ name: '10 × 1000 米', slot: 'AM', trainTask })!
  expect(details).toEqual({
    name: '9 × 1000 米',
    slot: 'AM',
    trainTask: workout(warmup, workout(block(9)), cooldown),
  })
  // Identity, not just equality: branches without the block are reused, while the nodes above it
  // are copied.
  expect(details.trainTask!.children![0]).toBe(warmup)
  expect(trainTask.children![1]!.children![0]!.repeatance).toBe(10)
})
