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

it.each([
  [['KNEE', '髌腱', 'BOTH'], '双侧膝 · 髌腱'],
  [['KNEE'], '膝'],
  [['ANKLE', ' ', 'LEFT'], '左踝'],
  [['OTHER', ' 左手腕 ', 'LEFT'], '左手腕'],
  [[null], ''],
] as const)('%j is shown as %s', ([region, part, side], site) => {
  expect(formatInjurySite(region, part, side)).toBe(site)
})

it('names the signs that a doctor should see', () => {
  const report = { impact: 'WALKING', painKinds: ['SWELLING', 'NUMB'], painScore: 7 }
  expect(injuryWarningSigns(report)).toEqual(['走路都疼', '麻木', '肿胀', '疼痛 7 分'])
  expect(injuryWarningSigns({ impact: 'STOPS', painScore: 6 })).toEqual([])
})

it('finds the injury that counts, whichever is told first', () => {
  const hurt = (userId: number, status: string, painScore?: number) => ({ userId, status, painScore })
  const told = [hurt(1, 'REDUCED', 8), hurt(2, 'NORMAL'), hurt(1, 'STOPPED', 2), hurt(2, 'NORMAL', 0)]
  expect([...worstByRunner(told).values()]).toEqual([told[2], told[3]])
})

it.each([
  ['all', 'NORMAL', null, undefined],
  ['all', 'NORMAL', 3, 'SAME'],
  ['all', 'RECOVERED', 8, 'WORSE'],
  ['less', 'REDUCED', 3, 'BETTER'],
  ['no-run', 'NORMAL', 4, 'BETTER'],
  ['no-run', 'REDUCED', 2, 'WORSE'],
  ['nothing', 'STOPPED', 0, 'BETTER'],
] as const)('leaves %s: %s, pain %s, %s', (left, status, painScore, trend) => {
  const events = [{ kind: 'CHECKIN', trend: 'WORSE' }, { kind: 'CHECKIN', trend }, { kind: 'NOTE' }]
  // As the book of injuries tells it, and in short
  for (const knee of [
    { status, painScore, events },
    { status, painScore, trend },
  ])
    expect(allowanceOf([{ status: 'NORMAL' }, knee])).toEqual({
      allowed: left,
      injury: left === 'all' ? null : knee,
    })
})

it('says the same thing only once', () => {
  expect(dropRepeatedQuote({ id: 1, quote: '下坡时疼 ' }, '下坡时疼')).toEqual({ id: 1, quote: null })
  const item = { quote: '' }
  expect(dropRepeatedQuote(item, '')).toBe(item)
})

it('has a word for every code, and shows new codes as they are', () => {
  expect([injuryStatusLabel('REDUCED'), injuryStatusLabel('PAUSED')]).toEqual(['减量练', '—'])
  expect([completionFeelingLabel('HARD'), completionFeelingLabel('SKIPPED')]).toEqual(['较吃力', 'SKIPPED'])
})

it('keeps the newest feedback of each day first', () => {
  const feedback = (id: number, feedbackDate: string | null, submittedAt?: string, createdAt?: string) => ({
    id,
    feedbackDate,
    submittedAt,
    createdAt,
  })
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
