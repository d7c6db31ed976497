/*
 * Checks the line of text for one day, with and without a ratio.
 */
import { expect, test } from 'vitest'
import { safetyReading, type LoadSafetyDay } from './load-safety'

/**
 * The gap from 1.3 to 1.5 matters: an upper limit is excluded, so 1.3 has no name, while 2.2 gets
 * the fallback for risky ratios.
 */
const bands = [
  { key: 'ok', label: '合适', from: 0.8, to: 1.3 },
  { key: 'risk', label: '风险', from: 1.5, to: 2.2 },
]

test.each<[Partial<LoadSafetyDay>, string]>([
  [{ ratio: 1.124, load: 63.6 }, '12月9日 · 急慢比 1.12（合适） · 当天负荷 64'],
  [{ ratio: 1.3, load: 0 }, '12月9日 · 急慢比 1.30（）'],
  [{ ratio: 2.2 }, '12月9日 · 急慢比 2.20（风险）'],
  [{ reason: 'warming_up' }, '12月9日 · 暂无：还在攒基线'],
  [{ reason: 'too_early' }, '12月9日 · 暂无：无数据'],
])('a day with %o is described as “%s”', (day, text) => {
  expect(safetyReading({ date: '2026-12-09', ...day }, bands)).toBe(text)
})
