/*
 * Checks the widths, heights and rest marks of a planned workout's bars, and that huge repeat
 * counts end early.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { plannedShape } from './planned-shape'

const work: TrainTaskNode = { name: '训练', targetType: 'DISTANCE', targetValue: { value: 400, unit: 'M' } }
/**
 * 66 seconds must come out as wide as 0.2 km, so this relies on an `EASY_PACE` of 330 seconds per
 * kilometre.
 */
const rest: TrainTaskNode = { name: '原地恢复', targetType: 'TIME', targetValue: { duration: 'PT66S' } }

test('the bars of work are higher than those of warm-up and recovery, and steps by distance and by time share one scale', () => {
  const warmup = { ...rest, name: '热身', intensityValue: { zone: 'Z2' } }
  const sets = { name: '重复跑', repeatance: 2, children: [work, rest] }
  const bars = plannedShape({ children: [warmup, sets] })
  // One warm-up and two rounds of two steps make five bars.
  expect(bars.map(({ grow, height, rest: isEasy }) => [grow, height, isEasy])).toEqual([
    [0.2, 35, true],
    [0.4, 87, false],
    [0.2, 22, true],
    [0.4, 87, false],
    [0.2, 22, true],
  ])
})

test('an absurd number of repeats doesn’t block the page', () => {
  expect(plannedShape({ repeatance: 1e12, children: [work] }).length).toBeLessThan(200)
  expect(plannedShape({ repeatance: 1e12, children: [] })).toEqual([])
})
