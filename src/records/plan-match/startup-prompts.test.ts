// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import {
  getStartupClaimDays,
  isPlanMatchNotificationPending,
  isWithinClaimDays,
  setStartupClaimDays,
} from './startup-prompts'

// Seven days reach back to 5 March, whose age is 6; 4 March has age 7 and is out. The time of day
// is cut off, tomorrow has a negative age, and an unreadable or missing date fails both
// comparisons.
test.each([
  ['2026-03-05', 7, true],
  ['2026-03-04', 7, false],
  ['2026-03-11T23:50:00+08:00', 3, true],
  ['2026-03-12', 30, false],
  ['2026-03-11', 0, false],
  ['one day', 7, false],
  [null, 7, false],
])('whether the run date %s is within the last %i days on 2026-03-11: %s', (date, days, isWithin) => {
  expect(isWithinClaimDays(date, days, '2026-03-11')).toBe(isWithin)
})

// Runner 23 has a stored 5, which isn't offered, and runner 24 has nothing stored; both get the
// default of 7. Choosing the default removes the stored value instead of writing it.
test('each runner chooses how many days back the app asks about runs, and stored numbers that aren’t offered are ignored', () => {
  setStartupClaimDays(21, 14)
  setStartupClaimDays(22, 0)
  localStorage.setItem('klvr.startup.claim-days.23', '5')
  expect([21, 22, 23, 24].map(getStartupClaimDays)).toEqual([14, 0, 7, 7])
  setStartupClaimDays(21, 7)
  expect(localStorage.getItem('klvr.startup.claim-days.21')).toBeNull()
})

/**
 * Meets every condition for asking, so each case below changes one field and shows its effect
 * alone.
 */
const waiting: ActivityPlanMatch = {
  activityId: 4,
  revision: 1,
  band: 'REVIEW',
  basis: 'NEARBY_DAY',
  confirmed: false,
  changed: false,
  canChange: true,
  notificationPending: true,
  plan: { id: 7, date: '2026-03-10' },
  alternatives: [],
}

test.each<[string, Partial<ActivityPlanMatch>, boolean]>([
  ['a likely session', {}, true],
  ['a run that differs from its session', { band: 'CHANGE' }, true],
  ['a run that was linked automatically', { band: 'AUTO' }, false],
  ['a session of the same day', { basis: 'SAME_DAY' }, false],
  ['a match that was confirmed', { confirmed: true }, false],
  ['a match whose session was changed', { changed: true }, false],
  ['a run without a session', { plan: null }, false],
  ['a match without a pending notification', { notificationPending: false }, false],
])('whether the runner is asked about %s', (_, more, isAsked) => {
  expect(isPlanMatchNotificationPending({ ...waiting, ...more })).toBe(isAsked)
})
