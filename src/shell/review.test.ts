/*
 * Checks on fixed dates at which day a review opens, and how the banner words the records' cutoff.
 */
import { expect, test } from 'vitest'
import { clampReviewRange, reviewBannerText } from './review'

test('a review range of more than 14 days opens at the first of its last 14', () => {
  // 1 March less 13 days is 16 February, since the 14 days include both ends.
  expect(clampReviewRange({ from: '2026-02-01', to: '2026-03-01' })).toBe('2026-02-16')
  expect(clampReviewRange({ from: '2026-02-20', to: '2026-03-01' })).toBe('2026-02-20')
})

test('the banner says what is reviewed, and up to which time there are records', () => {
  const context = {
    label: '三月第一周',
    recordsCutoff: '2026-03-01T12:00:00+08:00',
    hideMap: false,
    focus: null,
  }
  expect(reviewBannerText(context)).toBe('评审只读 · 三月第一周 · 记录截止 3月1日 12:00')
  // A cutoff that can't be read as a time is shown as it stands.
  expect(reviewBannerText({ ...context, recordsCutoff: '上周' })).toBe(
    '评审只读 · 三月第一周 · 记录截止 上周',
  )
})
