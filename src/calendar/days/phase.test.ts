/*
 * Checks labels on two levels: planWeekLabel for the details of one session, then weekLabelAt for
 * a Monday, whose label comes from that week's sessions or is counted on from an earlier week. The
 * later tests reuse the details of `drafted`, so a change there shifts their expected labels too.
 */
import { expect, test } from 'vitest'
import type { TrainSet } from '@/lib/api/records'
import { planWeekLabel, weekLabelAt } from './phase'

const race = { planRace: '城市马拉松', planRaceDate: '2026-11-08' }
// A total below the week number is dropped, as with week 3 of 2, and a phase whose only colon
// comes first is kept whole.
test.each([
  [
    { planWeek: 3, planTotalWeeks: 12, planPhase: '基础期：打有氧底子', ...race },
    '第 3 周 / 共 12 周 · 基础期 · 城市马拉松 11月8日',
  ],
  [{ planWeek: 3, planTotalWeeks: 2, planGoal: 'BASE' }, '第 3 周 · 打基础'],
  [{ planPhase: '：基础期', planRace: '城市马拉松', planRaceDate: 'soon' }, '：基础期 · 城市马拉松'],
  [{}, ''],
])(
  'the label of a planned session has its week, phase and race, as far as they are known: %o',
  (details, label) => expect(planWeekLabel(details)).toBe(label),
)

const drafted = [
  ['2026-06-17', 12],
  ['2026-06-14', 11],
].map(([date, planWeek]) => ({
  date,
  details: { planWeek, planTotalWeeks: 14, planPhase: '累积', ...race },
})) as TrainSet[]
// The week of 15 June is number 12, so the next two Mondays get 13 and 14; a 15th would exceed the
// total, and no session precedes 1 June.
test.each([
  ['2026-06-22', '第 13 周 / 共 14 周 · 还没排课 · 城市马拉松 11月8日'],
  ['2026-06-29', '第 14 周 / 共 14 周 · 还没排课 · 城市马拉松 11月8日'],
  ['2026-07-06', ''],
  ['2026-06-01', ''],
])('the week of %s, which has no sessions, is labelled “%s”', (monday, label) =>
  expect(weekLabelAt(drafted, monday)).toBe(label),
)

test('a week without sessions isn’t called undrafted if the plan has later ones', () => {
  const later = { date: '2026-06-30', details: { ...drafted[0]!.details, planWeek: 14 } } as TrainSet
  expect(weekLabelAt([...drafted, later], '2026-06-22')).toBe('第 13 周 / 共 14 周 · 城市马拉松 11月8日')
})

test('a session that was moved to another week doesn’t bring its week’s label along', () => {
  const week = (date: string, planWeek: number) =>
    ({ date, details: { ...drafted[0]!.details, planWeek } }) as TrainSet
  const sixth = ['2026-06-16', '2026-06-18'].map((date) => week(date, 6))
  const moved = week('2026-06-22', 6)
  const seventh = ['2026-06-24', '2026-06-26'].map((date) => week(date, 7))
  // In the second case the lone moved session only repeats the label of the week before, so the
  // number is counted on from 6 to 7.
  const labels = [
    weekLabelAt([...sixth, moved, ...seventh], '2026-06-22'),
    weekLabelAt([...sixth, moved], '2026-06-22'),
    weekLabelAt([...sixth, moved, ...seventh], '2026-06-29'),
  ]
  expect(labels.map((label) => label.slice(0, 5))).toEqual(['第 7 周', '第 7 周', '第 8 周'])
})
