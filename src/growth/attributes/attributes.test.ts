/*
 * Checks how the fitness score is weighted, and that details from the service win over the
 * client's defaults.
 */
import { expect, test } from 'vitest'
import { groupGrowthAttributes, growthFitnessComposite } from './attributes'

// 80 × 0.6 + 60 × 0.4 = 72. With one value unknown, the other counts in full instead of being
// pulled down.
test.each([
  [80, null, 80],
  [80, 60, 72],
  [null, 50, 50],
  [null, undefined, null],
])('the fitness for the endurance %s and the speed %s is %s (null: unknown)', (neili, shenfa, fitness) => {
  expect(growthFitnessComposite(neili, shenfa)).toBe(fitness)
})

test('what the service sends about an attribute replaces the client’s own label and value', () => {
  const values = { neili: 70, shenfa: 50, tipo: 40 }
  const [fitness, habit] = groupGrowthAttributes(values, {
    attrs: [{ key: 'tipo', label: '恢复', score: 44, axis: 'fitness', gap: '还差 3 晚' }],
  })
  // `tipo` moves to the fitness group because its detail says so, yet the score stays 70 × 0.6 +
  // 50 × 0.4 = 62.
  expect(fitness).toMatchObject({
    note: '综合体能 62（耐力 ×0.6 + 速度 ×0.4）',
    items: [{ label: '近期耐力', value: 70 }, { value: 50 }, { label: '恢复', value: 44, gap: '还差 3 晚' }],
  })
  expect(habit!.items).toMatchObject([{ key: 'wuxing', value: null, progress: [] }])
  expect(groupGrowthAttributes({}, null)[0]!.note).toBe('综合体能待出分（耐力 ×0.6 + 速度 ×0.4）')
})
