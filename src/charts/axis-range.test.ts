import { describe, expect, test } from 'vitest'
import { autoAxisRange, axisBounds, timeSpacingWeights, weightedQuantile, type AxisRules } from './axis-range'

const beats: AxisRules = { minPadding: 1, floorAtZero: true, grid: 5, step: 1 }
const pace: AxisRules = { minPadding: 1 / 12, floorAtZero: true, grid: 0.25, step: 1 / 12 }
const height: AxisRules = { minPadding: 1, floorAtZero: false, grid: 5, step: 1 }

const columnOf = (values: number[]) => Float64Array.from(values)
/** A second apart */
const rangeOf = (values: number[], rules = beats, include: number[] = []) =>
  autoAxisRange(columnOf(values), columnOf(values.map((_, second) => second)), rules, include)

const steady = Array.from({ length: 1000 }, (_, second) => 140 + (second % 21))

describe('the automatic range', () => {
  test.each([
    ['leaves out a lone spike, which the full range reaches', [...steady, 230], 162, 239],
    ['keeps a spike that lies close to the others', [...steady, 164], 166.4, 166.4],
    ['keeps what has to be seen', [...steady, 230], 239, 239, [230]],
    ['gives a single value some air', [150], 151, 151],
  ])('%s', (_, values, auto, full, include: number[] = []) => {
    const range = rangeOf(values, beats, include)
    expect(range?.auto.max).toBeCloseTo(auto)
    expect(range?.full.max).toBeCloseTo(full)
  })

  test('counts time, not samples', () => {
    // A burst of a hundred samples within a second, in an hour with one a minute
    const burst = Array.from({ length: 100 }, (_, place) => place / 100)
    const hour = Array.from({ length: 60 }, (_, minute) => 60 + minute * 60)
    const seconds = columnOf([...burst, ...hour])
    const values = columnOf([...burst.map(() => 220), ...hour.map((_, minute) => 140 + (minute % 5))])
    expect(autoAxisRange(values, seconds, beats)?.auto.max).toBeLessThan(150)
  })

  test('is none without values, and goes below the sea only for heights', () => {
    expect(rangeOf([])).toBeNull()
    expect(rangeOf([-3, 5], height)?.auto.min).toBe(-4)
    expect(rangeOf([0.5, 5], beats)?.auto.min).toBe(0)
  })
})

test('the quantile is that of the sorted points, however the values lie', () => {
  const values = columnOf([5, 1e6, NaN, 3, 4, 1, 2])
  const weights = timeSpacingWeights(values, columnOf([0, 1, 1.5, 2, 30, 60, 61]))
  expect([...weights]).toEqual([1, 1, 0, 1, 10, 1, 1])
  // In order 1, 2, 3, 4, 5 and a million, weighing 1, 1, 1, 10, 1 and 1
  expect([0, 0.1, 0.2, 0.8, 0.9, 1].map((share) => weightedQuantile(values, weights, share))).toEqual([
    1, 2, 4, 4, 5, 1e6,
  ])
})

test.each([
  ['lies on round values', { min: 149, max: 151 }, beats, null, null, { min: 145, max: 155 }],
  ['also for paces', { min: 4.93, max: 6.12 }, pace, null, null, { min: 4.75, max: 6.25 }],
  ['takes both ends from the runner', { min: 120, max: 180 }, beats, 100, 171, { min: 100, max: 171 }],
  ['lets 0 be the lower end', { min: 120, max: 180 }, beats, 0, null, { min: 0, max: 180 }],
  ['keeps room above a high lower end', { min: 120, max: 180 }, beats, 190, null, { min: 190, max: 191 }],
  ['keeps room below a low upper end', { min: 120, max: 180 }, beats, null, 100, { min: 99, max: 100 }],
  ['never goes below 0', { min: 3, max: 8 }, beats, null, 0.5, { min: 0, max: 0.5 }],
  ['but for heights', { min: 3, max: 8 }, height, null, -2, { min: -3, max: -2 }],
  ['ignores ends the wrong way round', { min: 120, max: 180 }, beats, 170, 150, { min: 120, max: 180 }],
])('the axis %s', (_, auto, rules, lower, upper, bounds) => {
  expect(axisBounds({ auto, full: auto }, rules, { lower, upper })).toEqual(bounds)
})
