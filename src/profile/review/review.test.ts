/*
 * Checks both sides of the 30-day limit, and profiles that must not be reported as due however
 * late it is.
 */
import { expect, test } from 'vitest'
import { isProfileReviewDue } from './review'

/**
 * Thirty days after this moment is 31 March at 08:00, so the first two rows lie a minute before
 * the limit and exactly on it.
 */
const complete = { id: 1, profileCompleted: true, updatedAt: '2026-03-01T08:00:00+08:00' }

test.each([
  [complete, '2026-03-31T07:59:00+08:00', false],
  [complete, '2026-03-31T08:00:00+08:00', true],
  [{ ...complete, profileCompleted: false }, '2026-05-01T08:00:00+08:00', false],
  [{ ...complete, id: undefined }, '2026-05-01T08:00:00+08:00', false],
  [{ ...complete, updatedAt: 'yesterday' }, '2026-05-01T08:00:00+08:00', false],
  [null, '2026-05-01T08:00:00+08:00', false],
])('whether the profile %j is due for a review at %s: %s', (profile, now, isDue) => {
  expect(isProfileReviewDue(profile, new Date(now))).toBe(isDue)
})
