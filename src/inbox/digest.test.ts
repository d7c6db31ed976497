// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { markDigestPoppedThrough, nextDigestNotificationId, setNotificationDigestEnabled } from './digest'

/** The digest keeps its state in `localStorage`, so this test needs a page. */

test('the inbox opens by itself once for an urgent notice, and never if the runner has switched this off', () => {
  const notice = (id: number, type: string, isRead = false) => ({
    id,
    type,
    isRead,
    title: '',
    createdAt: '',
  })
  const notices = [
    notice(9, 'TEAM_ACTIVITY_UPLOADED'),
    notice(7, 'TEAM_INJURY'),
    notice(4, 'TEAM_INVITATION'),
  ]
  // Reads `notices` anew on each call, so entries pushed later count.
  const next = () => nextDigestNotificationId(1, notices)
  // Notice 9 is newer but not urgent, and 4 is older than 7.
  expect(next()).toBe(7)
  setNotificationDigestEnabled(1, false)
  expect(next()).toBeNull()
  setNotificationDigestEnabled(1, true)
  markDigestPoppedThrough(1, 7)
  // A lower id must not move the mark back from 7 to 2, or notice 7 would return.
  markDigestPoppedThrough(1, 2)
  expect(next()).toBeNull()
  // Another runner on this device
  expect(nextDigestNotificationId(2, notices)).toBe(7)
  // Both are above the mark of 7, but 8 has been read.
  notices.push(notice(8, 'TEAM_PLAN_CHANGED', true), notice(10, 'TEAM_JOIN_REQUEST'))
  expect(next()).toBe(10)
})
