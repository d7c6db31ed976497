/*
 * Checks which session of a week is preselected for a change by hand, and which one the coach is
 * asked about. Both parts use the same week, whose last day is the race.
 */
import { expect, test } from 'vitest'
import type { PlanDay, PlanWeek } from '@/lib/api/plan-skeleton'
import { defaultDay, defaultSessionIndex, sessionInQuestion } from './tweak'

const run = { activityType: 'RUN', purpose: '轻松跑' }
const key = { ...run, purpose: '间歇', sessionRole: 'KEY' }
const strength = { activityType: 'STRENGTH', purpose: '力量' }
const day = (date: string, ...sessions: PlanDay['sessions'] & object): PlanDay => ({ date, sessions })
const week: PlanWeek = {
  week: 6,
  days: [
    day('2026-12-21', key),
    day('2026-12-22', strength, run),
    day('2026-12-23', run, key),
    day('2026-12-24', strength),
    day('2026-12-27', key),
  ],
}

test.each([
  ['2026-12-20', '2026-12-21', 0],
  ['2026-12-22', '2026-12-23', 1],
  // Past days, strength training and the race can't be changed.
  ['2026-12-24', '2026-12-24', 0],
])('if a runner changes the week on %s, a session on %s is preselected', (today, date, index) => {
  const limits = { today, raceDate: '2026-12-27' }
  // On the 22nd, that day's run could be changed, but the key session of the 23rd is preferred. On
  // the 24th nothing can be changed any more, so today is taken, with index 0.
  const usual = defaultDay(week, limits)!
  expect([usual.date, defaultSessionIndex(usual, limits)]).toEqual([date, index])
})

test('the coach is asked about the chosen session, or else about the week’s first key session', () => {
  const [, tuesday] = week.days
  expect(sessionInQuestion(week, { day: tuesday!, index: 1 })?.session).toBe(run)
  // A day without sessions has nothing at index 0, so the choice is ignored.
  const rest = day('2026-12-25')
  expect(sessionInQuestion(week, { day: rest, index: 0 })?.session).toBe(key)
  expect(sessionInQuestion({ week: 7, days: [rest] }, null)).toBeUndefined()
})
