import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { withFewerRepeats } from './fewer-repeats'

const step = (name: string): TrainTaskNode => ({ kind: 'SINGLE', name })
const block = (repeatance: number): TrainTaskNode => ({
  kind: 'GROUP',
  repeatance,
  children: [step('快'), step('慢')],
})
const workout = (...children: TrainTaskNode[]): TrainTaskNode => ({ kind: 'GROUP', repeatance: 1, children })

test.each([
  ['repeats between warm-up and cool-down', workout(step('热身'), block(5), step('放松')), 4],
  ['a workout that is nothing but repeats', block(3), 2],
  ['a broken number', workout(block(3.6)), 3],
  ['two repeats, whatever follows them', workout(block(2), block(6)), null],
  ['an even run', workout(step('跑')), null],
])('%s', (_, trainTask, left) => {
  expect(withFewerRepeats({ trainTask })?.left ?? null).toBe(left)
})

test('only the block changes, and the name with it', () => {
  const [warmup, cooldown] = [step('热身'), step('放松')]
  const trainTask = workout(warmup, workout(block(10)), cooldown)
  const { details } = withFewerRepeats({ name: '10 × 1000 米', slot: 'AM', trainTask })!
  expect(details).toEqual({
    name: '9 × 1000 米',
    slot: 'AM',
    trainTask: workout(warmup, workout(block(9)), cooldown),
  })
  expect(details.trainTask!.children![0]).toBe(warmup)
  expect(trainTask.children![1]!.children![0]!.repeatance).toBe(10)
})
