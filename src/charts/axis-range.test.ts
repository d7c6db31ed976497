/*
 * Follows a vertical axis from samples to its final ends. Values and their times become typed
 * columns, from which `autoAxisRange` makes one range without distant outliers and one with all
 * values. `axisBounds` then combines such a range with the ends that the runner has set. The rules
 * below decide the margin, the rounding and whether the axis stops at zero.
 */
import { describe, expect, test } from 'vitest'
import { autoAxisRange, axisBounds, timeSpacingWeights, weightedQuantile, type AxisRules } from './axis-range'

const beats: AxisRules = { minPadding: 1, floorAtZero: true, grid: 5, step: 1 }
const pace: AxisRules = { minPadding: 1 / 12, floorAtZero: true, grid: 0.25, step: 1 / 12 }
const height: AxisRules = { minPadding: 1, floorAtZero: false, grid: 5, step: 1 }

const columnOf = (values: number[]) => Float64Array.from(values)
/** The values are one second apart. */
const rangeOf = (values: number[], rules = beats, include: number[] = []) =>
  autoAxisRange(columnOf(values), columnOf(values.map((_, second) => second)), rules, include)

const steady = Array.from({ length: 1000 }, (_, second) => 140 + (second % 21))

describe('the automatic range', () => {
  // The steady values span 140 to 160, so the tolerance is 20 / 4 = 5: 164 is kept and 230 is cut.
  // The margin is a tenth of the span, which gives 160 + 2 and 230 + 9.
  test.each([
    ['leaves out a single spike, which the full range includes', [...steady, 230], 162, 239],
    ['includes a spike that is close to the other values', [...steady, 164], 166.4, 166.4],
    ['includes values that must be visible', [...steady, 230], 239, 239, [230]],
    ['leaves a margin around a single value', [150], 151, 151],
  ])('%s', (_, values, auto, full, include: number[] = []) => {
    const range = rangeOf(values, beats, include)
    expect(range?.auto.max).toBeCloseTo(auto)
    expect(range?.full.max).toBeCloseTo(full)
  })

  test('ignores a spike of one second, however many samples it has', () => {
    // 100 samples within one second, then an hour with one sample a minute
    const burst = Array.from({ length: 100 }, (_, place) => place / 100)
    // Each of these samples has the highest weight, 10, while the whole burst weighs about 1 of
    // 601, less than the 1% that is cut off.
    const hour = Array.from({ length: 60 }, (_, minute) => 60 + minute * 60)
    const seconds = columnOf([...burst, ...hour])
    const values = columnOf([...burst.map(() => 220), ...hour.map((_, minute) => 140 + (minute % 5))])
    expect(autoAxisRange(values, seconds, beats)?.auto.max).toBeLessThan(150)
  })

  test('is null without values, and goes below zero only for elevation', () => {
    expect(rangeOf([])).toBeNull()
    expect(rangeOf([-3, 5], height)?.auto.min).toBe(-4)
    expect(rangeOf([0.5, 5], beats)?.auto.min).toBe(0)
  })
})

test('a value counts for more in quantiles if no other is near it in time', () => {
  // 4 is 28 seconds from its nearest neighbour, which counts as 10. 1e6 stretches the scale so far
  // that 1 to 5 share a bucket, and only the sort within it tells them apart.
  const values = columnOf([5, 1e6, NaN, 3, 4, 1, 2])
  const weights = timeSpacingWeights(values, columnOf([0, 1, 1.5, 2, 30, 60, 61]))
  expect([...weights]).toEqual([1, 1, 0, 1, 10, 1, 1])
  // Sorted: 1, 2, 3, 4, 5, 1,000,000, with the weights 1, 1, 1, 10, 1, 1
  expect([0, 0.1, 0.2, 0.8, 0.9, 1].map((share) => weightedQuantile(values, weights, share))).toEqual([
    1, 2, 4, 4, 5, 1e6,
  ])
})

// Ends are rounded to the grid only if both are automatic. Swapped ends give the automatic range
// unrounded.
test.each([
  ['ends at round values', { min: 149, max: 151 }, beats, null, null, { min: 145, max: 155 }],
  ['ends at round paces', { min: 4.93, max: 6.12 }, pace, null, null, { min: 4.75, max: 6.25 }],
  ['uses both ends that the runner has set', { min: 120, max: 180 }, beats, 100, 171, { min: 100, max: 171 }],
  ['accepts 0 as the lower end', { min: 120, max: 180 }, beats, 0, null, { min: 0, max: 180 }],
  [
    'still has some height if its lower end is above all values',
    { min: 120, max: 180 },
    beats,
    190,
    null,
    { min: 190, max: 191 },
  ],
  [
    'still has some height if its upper end is below all values',
    { min: 120, max: 180 },
    beats,
    null,
    100,
    { min: 99, max: 100 },
  ],
  ['never goes below 0 for heart rates', { min: 3, max: 8 }, beats, null, 0.5, { min: 0, max: 0.5 }],
  ['goes below 0 for elevation', { min: 3, max: 8 }, height, null, -2, { min: -3, max: -2 }],
  ['ignores ends that are swapped', { min: 120, max: 180 }, beats, 170, 150, { min: 120, max: 180 }],
])('the axis %s', (_, auto, rules, lower, upper, bounds) => {
  expect(axisBounds({ auto, full: auto }, rules, { lower, upper })).toEqual(bounds)
})
