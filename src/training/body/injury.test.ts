/*
 * Runs the injury and feedback helpers on small literal records and compares exact results. The
 * tables cover the shown texts and the allowed training; the other tests cover warning signs,
 * picking the worst injury, removing repeated quotes and grouping feedback by day. Each case
 * builds its own data, so the tests share no state and may run in any order.
 */
import { expect, it } from 'vitest'
import { completionFeelingLabel, feedbackItemsOf, groupFeedbackByDate } from './feedback'
import {
  allowanceOf,
  dropRepeatedQuote,
  formatInjurySite,
  injuryStatusLabel,
  injuryWarningSigns,
  worstByRunner,
} from './injury'

// A region of OTHER drops both region and side, so the typed part stands alone. BOTH reads 双侧
// here, not the form's 两侧, and a blank part adds no separator.
it.each([
  [['KNEE', '髌腱', 'BOTH'], '双侧膝 · 髌腱'],
  [['KNEE'], '膝'],
  [['ANKLE', ' ', 'LEFT'], '左踝'],
  [['OTHER', ' 左手腕 ', 'LEFT'], '左手腕'],
  [[null], ''],
] as const)('the region, part and side %j are shown as "%s"', ([region, part, side], site) => {
  expect(formatInjurySite(region, part, side)).toBe(site)
})

it('symptoms with which the runner should see a doctor are listed as warning signs', () => {
  const report = { impact: 'WALKING', painKinds: ['SWELLING', 'NUMB'], painScore: 7 }
  // The signs come in a fixed order, so numbness precedes swelling although it was reported
  // second. Pain counts from 7, so the 6 below gives no sign.
  expect(injuryWarningSigns(report)).toEqual(['走路都疼', '麻木', '肿胀', '疼痛 7 分'])
  expect(injuryWarningSigns({ impact: 'STOPS', painScore: 6 })).toEqual([])
})

it('the worst injury of each runner counts, whichever is listed first', () => {
  const hurt = (userId: number, status: string, painScore?: number) => ({ userId, status, painScore })
  // Status outweighs pain: runner 1's STOPPED at 2 beats REDUCED at 8. For runner 2 the statuses
  // tie, and a missing score ranks below 0.
  const injuries = [hurt(1, 'REDUCED', 8), hurt(2, 'NORMAL'), hurt(1, 'STOPPED', 2), hurt(2, 'NORMAL', 0)]
  expect([...worstByRunner(injuries).values()]).toEqual([injuries[2], injuries[3]])
})

// Pain of 3 still permits running and 4 doesn't. RECOVERED and STOPPED are decided before pain or
// trend is looked at.
it.each([
  ['all', 'NORMAL', null, undefined],
  ['all', 'NORMAL', 3, 'SAME'],
  ['all', 'RECOVERED', 8, 'WORSE'],
  ['less', 'REDUCED', 3, 'BETTER'],
  ['no-run', 'NORMAL', 4, 'BETTER'],
  ['no-run', 'REDUCED', 2, 'WORSE'],
  ['nothing', 'STOPPED', 0, 'BETTER'],
] as const)(
  'the allowed training is "%s" if the status is %s, the pain %s and the trend %s',
  (allowed, status, painScore, trend) => {
    // The earlier WORSE must be superseded by the second check-in, and the closing note must not
    // count as a check-in.
    const events = [{ kind: 'CHECKIN', trend: 'WORSE' }, { kind: 'CHECKIN', trend }, { kind: 'NOTE' }]
    // A full record has events, its short form only the last trend.
    for (const knee of [
      { status, painScore, events },
      { status, painScore, trend },
    ])
      expect(allowanceOf([{ status: 'NORMAL' }, knee])).toEqual({
        allowed,
        injury: allowed === 'all' ? null : knee,
      })
  },
)

it('a quote that repeats the note is left out', () => {
  expect(dropRepeatedQuote({ id: 1, quote: '下坡时疼 ' }, '下坡时疼')).toEqual({ id: 1, quote: null })
  const item = { quote: '' }
  expect(dropRepeatedQuote(item, '')).toBe(item)
})

it('codes are shown as text, an unknown status as a dash, and an unknown feeling as its code', () => {
  expect([injuryStatusLabel('REDUCED'), injuryStatusLabel('PAUSED')]).toEqual(['减量练', '—'])
  expect([completionFeelingLabel('HARD'), completionFeelingLabel('SKIPPED')]).toEqual(['较吃力', 'SKIPPED'])
})

it('feedback is grouped by day, the newest of each day first', () => {
  const feedback = (id: number, feedbackDate: string | null, submittedAt?: string, createdAt?: string) => ({
    id,
    feedbackDate,
    submittedAt,
    createdAt,
  })
  // Item 3 falls back to its creation time, 09:30 UTC, and so beats item 2, submitted at 08:00.
  // Item 2's later creation time must not count. Item 1 has no time and comes last; item 4 has no
  // date and gets no group.
  const content = [
    feedback(1, '2026-03-09'),
    feedback(2, '2026-03-09', '2026-03-09T08:00:00Z', '2026-03-09T12:00:00Z'),
    feedback(3, '2026-03-09', undefined, '2026-03-09T17:30:00+08:00'),
    feedback(4, null, '2026-03-09T08:00:00Z'),
    feedback(5, '2026-03-10', '2026-03-10T08:00:00Z'),
  ]
  const days = groupFeedbackByDate(feedbackItemsOf<(typeof content)[number]>({ content }))
  expect(days.get('2026-03-09')?.map(({ id }) => id)).toEqual([3, 2, 1])
  expect([...days.keys()].sort()).toEqual(['2026-03-09', '2026-03-10'])
  expect(feedbackItemsOf(null)).toEqual([])
})
