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
  ['repeats between warm-up and cool-down have one fewer', workout(step('热身'), block(5), step('放松')), 4],
  ['a workout of repeats alone has one fewer', block(3), 2],
  ['a fraction is rounded first', workout(block(3.6)), 3],
  ['two repeats stay, and so do others after them', workout(block(2), block(6)), null],
  ['a steady run has no repeats', workout(step('跑')), null],
])('dropping a repeat: %s', (_, trainTask, left) => {
  expect(withFewerRepeats({ trainTask })?.left ?? null).toBe(left)
})

test('dropping a repeat changes only the block of repeats and the name of the session', () => {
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
