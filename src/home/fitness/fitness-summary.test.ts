/*
 * Checks the headline, the stamina changes, the fortnight's minimum and the load scale.
 * `summaryOf` sends 60 made-up days through the same merging and summarising functions that the
 * module exports, so the cases vary only the load ratio and the scores.
 */
import { expect, test } from 'vitest'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { shiftDateKey } from '@/lib/time'
import { buildFitnessSummary, fitnessDays, mainStaminaChanges, mergeStaminaSeries } from './fitness-summary'
import { loadScale } from './lanes'

const TODAY = '2026-12-24'
/**
 * Oldest first: index 0 is 59 days ago and index 59 is `TODAY`.
 */
const dates = Array.from({ length: 60 }, (_, index) => shiftDateKey(TODAY, index - 59))

function summaryOf(ratio: number | null, scoreOn: (daysAgo: number) => number | null) {
  const trend = dates.map((date): LoadTrendDay => ({
    date,
    coverageStatus: 'observed',
    acuteDailyLoad7d: 50,
    baselineDailyLoad21d: 50,
    loadRatio: ratio,
    ratioUnavailableReason: ratio === null ? 'warming_up' : null,
  }))
  const staminaScores = dates.map((date, index) => ({ date, score: scoreOn(59 - index) }))
  const stamina = mergeStaminaSeries({ trainResults: [], staminaScores }, dates, null, null, `${TODAY}T12:00`)
  return buildFitnessSummary(fitnessDays(trend, stamina))
}

// A ratio of 1.1 is exactly 10 percent, which still reads as steady, while 1.12 is a rise. Stamina
// is compared with 14 days before: 62 against 70 falls, 70 against 63 rises. With scores for the
// last ten days only, there is nothing to compare, so that half is left out.
test.each([
  [1.1, () => 70, '最近负荷平稳，体力稳定。'],
  [1.12, (daysAgo: number) => (daysAgo < 14 ? 62 : 70), '最近负荷在加大，体力在往下走。'],
  [0.88, (daysAgo: number) => 70 - daysAgo / 2, '最近负荷在降低，体力在回升。'],
  [1, (daysAgo: number) => (daysAgo < 10 ? 60 : null), '最近负荷平稳。'],
  [null, () => null, '记录不满 4 周，长期负荷没算出来。'],
])(
  'the headline about a load ratio of %s (null: unknown) and the stamina is $2',
  (ratio, scoreOn, headline) => {
    expect(summaryOf(ratio, scoreOn).headline).toBe(headline)
  },
)

test('the three greatest changes of a past day’s stamina are listed, with 今日 replaced by 当日', () => {
  // 缺穿戴 has no number, and 昨日力量 −1 is only the fourth greatest change, so both drop out.
  const ledger = '64±4：夜间恢复 +5，缺穿戴，昨日力量 -1，今日有氧跑 12.2 公里 -7，压力 -2'
  expect(mainStaminaChanges({ ledger })).toEqual(['当日有氧跑 12.2 公里 −7', '夜间恢复 +5', '压力 −2'])
  expect(mainStaminaChanges({ ledger: null })).toEqual([])
})

test('the lowest stamina in the summary is that of the last two weeks', () => {
  // The last 14 days end at 13 days ago, where the score is 60 − 13 = 47; the 10 lies outside.
  expect(summaryOf(1, (daysAgo) => (daysAgo === 20 ? 10 : 60 - daysAgo)).staminaMin).toBe(47)
})

test.each([
  [[31, 52], { low: 25, high: 60, ticks: [25, 35, 45, 55] }],
  [[40, 40], { low: 35, high: 45, ticks: [35, 40, 45] }],
  [[null, null], { low: 0, high: 10, ticks: [0, 5, 10] }],
])(
  'the scale for the recent and the usual load %j (null: unknown) has round limits',
  ([load, longLoad], scale) => {
    expect(loadScale([{ load: load!, longLoad: longLoad! }])).toEqual(scale)
  },
)
