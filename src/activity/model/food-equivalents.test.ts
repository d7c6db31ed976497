/*
 * Checks the food text from a single cherry through half portions to several hamburgers, and that
 * 0 or NaN gives none.
 */
import { expect, test } from 'vitest'
import { describeFoodEquivalent } from './food-equivalents'

test.each([
  [1, '≈ 1 颗樱桃'],
  [20, '≈ 5 颗樱桃'],
  [39, '≈ 10 颗樱桃'],
  [45, '≈ 11 颗樱桃'],
  [60, '≈ 1 个鸡蛋'],
  [200, '≈ 1.5 盒牛奶'],
  [300, '≈ 2 支冰淇淋'],
  [800, '≈ 2 杯珍珠奶茶'],
  [3000, '≈ 6 个牛肉汉堡'],
  [0, undefined],
  [NaN, undefined],
])('the food that corresponds to %d kcal: %s', (kcal, text) => {
  expect(describeFoodEquivalent(kcal)?.text).toBe(text)
})
