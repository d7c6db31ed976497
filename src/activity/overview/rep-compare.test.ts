/*
 * Checks the texts that compare an interval session with an earlier one: single times,
 * differences, the title and the question to the coach. The rows sit close to the limits where
 * rounding changes the wording.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { comparisonQuestion, comparisonTitle, formatRepTime, repTimeDelta } from './rep-compare'

// Sets the clock to the year of the earlier session, whose date is expected without a year.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

// 59.94 rounds to 59.9 and stays in seconds; 59.96 rounds to 60.0 and must switch to the clock.
test.each([
  [42.3, '42.3 秒'],
  [59.94, '59.9 秒'],
  [59.96, '1:00'],
  [119.6, '2:00'],
])('the time of a rep of %s seconds is shown as %s', (seconds, text) => {
  expect(formatRepTime(seconds)).toBe(text)
})

// A difference of 0.4 s counts as level, one of exactly 0.5 s is shown.
test.each([
  [60.4, 60, '持平'],
  [60, 60.5, '−0.5 秒'],
  [62, 60, '+2 秒'],
])('the difference between a rep of %s s and an earlier one of %s s is shown as %s', (now, before, text) => {
  expect(repTimeDelta(now, before).text).toBe(text)
})

test.each([
  [1000, true, '对比 3/8 · 同一条跑道 1 公里'],
  [1200, false, '对比 3/8 · 同一个地方 1200 米'],
])(
  'the title names the day of the earlier session, the place, and the reps of %s m',
  (repDistanceMeters, track, title) => {
    const comparison = { track, repDistanceMeters, previousDate: '2026-03-08', pairs: [], fasterCount: 0 }
    expect(comparisonTitle(comparison)).toBe(title)
  },
)

test('the question to the coach compares both sessions rep by rep', () => {
  // Each rep lacks one heart rate, which must vanish from the text together with its label.
  const pairs = [
    { index: 1, thisSeconds: 80.2, thisHeartRate: 171, previousSeconds: 82 },
    { index: 2, thisSeconds: 59, previousSeconds: 61, previousHeartRate: 168 },
  ]
  const comparison = {
    track: true,
    repDistanceMeters: 400,
    previousDate: '2026-03-08',
    pairs,
    fasterCount: 2,
  }
  expect(comparisonQuestion(comparison)).toBe(
    '这次间歇和 3/8 那次在同一条跑道、同样 400 米 的组逐组比：第 1 组 这次 1:20 心率 171，上次 1:22；第 2 组 这次 59.0 秒，上次 1:01 心率 168。这说明什么？下次这类课怎么跑？',
  )
})
