/*
 * Checks how shoe distances are rounded, where the wear text changes, and which replacement
 * distances are offered.
 */
import { expect, test } from 'vitest'
import { formatShoeKm, retireKmOptions, wearText } from './shoes'

test.each([
  [null, '0 公里'],
  [-3, '0 公里'],
  [12, '12 公里'],
  [12.34, '12.3 公里'],
  [99.96, '100 公里'],
  [100.4, '100 公里'],
])('a shoe with %s kilometres shows %s', (km, text) => expect(formatShoeKm(km)).toBe(text))

// Nearness starts at 90 % of the target, here 450 km; a target of 0 counts as none.
test.each([
  [100, 500, '剩余约 400 公里 · 目标 500 km'],
  [449, 500, '剩余约 51 公里 · 目标 500 km'],
  [450, 500, '还剩 50 公里到换鞋里程'],
  [500, 500, '已超过 500 公里，建议换鞋'],
  [900, null, ''],
  [900, 0, ''],
])('a shoe that has run %i of %s kilometres says "%s"', (totalKm, retireKm, text) =>
  expect(wearText({ totalKm, retireKm })).toBe(text),
)

test('a replacement distance between the usual steps is offered among them', () => {
  const offered = retireKmOptions(520).map(({ value }) => value)
  expect(offered.slice(0, 8)).toEqual([0, 300, 350, 400, 450, 500, 520, 550])
})
