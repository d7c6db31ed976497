/*
 * The tests feed raw run records through `readDecoupling` and check what comes out as sentences,
 * scale, dot sizes and filter results. Going through the reader means that missing fields take
 * their real defaults.
 */
import { expect, test } from 'vitest'
import { decouplingPlot, matchesFilter, readDecoupling, runReading } from './decoupling'

const readRuns = (...runs: object[]) => readDecoupling({ runs, spanDays: 112 })

test.each([
  [5, '后半程心率基本没漂。'],
  [7.9, '略有漂移。'],
  [8, '后半程明显吃力。'],
])('a drift of %s per cent means: %s', (decoupling, verdict) => {
  // Without minutes or a pace, the text shows a dash for the time and has no average pace.
  const [run] = readRuns({ day: 3, date: '2026-03-07', decoupling, km: 21.1 }).runs
  expect(runReading(run!, 5)).toEqual({
    title: '3月7日',
    text: `21.1 公里 · — 分钟。解耦 ${decoupling}%，${verdict}`,
  })
})

test('the scale includes the worst and the best run, and a run without a value is left out', () => {
  const scaleOf = (...values: (number | null)[]) => {
    const { low, high } = decouplingPlot(
      readRuns(...values.map((decoupling) => ({ day: 1, decoupling }))),
    ).scale
    return [low, high]
  }
  expect(scaleOf(1, 6, null)).toEqual([0, 10])
  // 13.1 rounds up to the next even number, 14, and −1.3 down to −2.
  expect(scaleOf(13.1, -1.3)).toEqual([-2, 14])
  expect(decouplingPlot(readRuns({ day: 1, decoupling: null })).dots).toEqual([])
})

test('longer runs have larger dots, and runs can be filtered by date or by distance', () => {
  const decoupling = readRuns(
    ...[40, 100, 180].map((minutes, index) => ({ day: 55 + index, decoupling: 3, minutes, km: 19 + index })),
  )
  // 100 minutes gives 3 + (100 − 50) / 25 = 5; 180 would give 8.2 but is capped at 7.
  expect(decouplingPlot(decoupling).dots.map(({ radius }) => radius)).toEqual([3, 5, 7])
  expect(decoupling.runs.map((run) => matchesFilter(run, 'recent', decoupling))).toEqual([false, true, true])
  expect(decoupling.runs.map((run) => matchesFilter(run, 'long', decoupling))).toEqual([false, true, true])
})
