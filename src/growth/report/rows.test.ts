/*
 * Checks the rows, bars and texts of the weekly report with small made-up answers, mostly at the
 * edges: rounding, missing fields, empty lists and weeks without points.
 */
import { expect, test } from 'vitest'
import {
  changeText,
  outlookText,
  trainedDaysText,
  trainingTotalsText,
  weeklyBreakdownRows,
  weeklyDayBars,
  weeklyIntensityChips,
} from './rows'

test('a source that earned few points still has a visible bar in the weekly report', () => {
  // Of 200 points, 199 are 99.5% and 1 is 0.5%, which round to 100 and 1. The bar of the latter is
  // raised to 3. The negative points count as 0 and don't reduce the total.
  const rows = weeklyBreakdownRows([
    { label: '训练', points: 199 },
    { label: ' ', points: 1 },
    { key: 'x', points: -4 },
  ])
  expect(rows.map(({ label, share, barPercent }) => [label, share, barPercent])).toEqual([
    ['训练', 100, 100],
    ['其他来源', 1, 3],
    ['其他来源', 0, 0],
  ])
  expect(weeklyBreakdownRows([{ label: '训练', points: 0 }])).toEqual([])
})

test('screen readers announce what was done on each day', () => {
  // The last day has no date and gets no bar.
  const days = [
    { date: '2026-03-02', km: 10, trained: true },
    { date: '2026-03-03', km: 0, trained: true },
    { date: '2026-03-04' },
    {},
  ]
  const bars = weeklyDayBars(days, '2026-03-03')
  expect(bars.map(({ srText, barPercent }) => [srText, barPercent])).toEqual([
    ['周一 10 公里', 100],
    ['周二 练了，没有跑步', 14],
    ['周三 没练', 0],
  ])
  expect([trainedDaysText(bars), trainedDaysText([])]).toEqual(['周一、周二练过', '这周还没有训练'])
  // 2 to 8 March 2026 is a full week from Monday to Sunday.
  const whole = Array.from({ length: 7 }, (_, day) => ({ date: `2026-03-0${day + 2}`, trained: true }))
  expect(trainedDaysText(weeklyDayBars(whole, ''))).toBe('周一到周日都练过')
})

// 3690 seconds are 61.5 minutes, rounded to 62.
test.each([
  [20, '不到 1 分钟'],
  [3600, '1 小时'],
  [3690, '1 小时 2 分'],
  [0, ''],
])('%i seconds of training are written as "%s"', (movingSeconds, text) => {
  expect(trainingTotalsText({ movingSeconds })).toBe(text)
})

test('the weekly report compares the week with the previous one, and estimates when the next level is reached', () => {
  expect([0, -3.4, 24, undefined].map(changeText)).toEqual(['与上周持平', '比上周 ↓3', '比上周 ↑24', ''])
  // Without `levelNow`, the runner counts as being on level 1, so the next is 2.
  expect(outlookText({ daysToNextLevel: 3 })).toBe('约 3 天到 Lv.2')
  // The purpose is compared in capitals, so lower case is recognised too.
  expect(weeklyIntensityChips([{ purpose: 'unknown', count: 3 }])).toEqual([])
})
