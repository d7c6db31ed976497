import { ref } from 'vue'
import type { AppNotification } from '@/lib/api/notifications'
import { readStored, writeStored } from '@/lib/storage'
import { kindOf } from './notices/kinds'
import { invitesToSession } from './notices/notice'

/** Whether the inbox opens by itself for urgent notices, and up to which notice the runner has seen them */

const disabledKey = (userId: number) => `klvr.notification-digest.disabled.${userId}` as const
const poppedKey = (userId: number) => `klvr.notification-digest.popped-through.${userId}` as const

/** Changes with every write, so that computed values read the storage again. */
const changes = ref(0)
export function isNotificationDigestEnabled(userId: number): boolean {
  void changes.value
  return readStored(disabledKey(userId)) !== '1'
}
export function setNotificationDigestEnabled(userId: number, isOn: boolean) {
  writeStored(disabledKey(userId), isOn ? null : '1')
  changes.value += 1
}

function poppedThrough(userId: number): number {
  void changes.value
  return Number(readStored(poppedKey(userId))) || 0
}
/** The runner has seen all notices up to this one. */
export function markDigestPoppedThrough(userId: number, id: number) {
  if (id <= poppedThrough(userId)) return
  writeStored(poppedKey(userId), String(id))
  changes.value += 1
}

/**
 * The latest urgent notice that the runner hasn't seen; null if there is none, or if the inbox may not open by itself
 */
export function nextDigestNotificationId(userId: number, notices: readonly AppNotification[]): number | null {
  if (!isNotificationDigestEnabled(userId)) return null
  const ids = notices
    .filter((notice) => !notice.isRead && notice.id > poppedThrough(userId) && kindOf(notice).isUrgent)
    .map(({ id }) => id)
  return ids.length ? Math.max(...ids) : null
}

/** How many unread notices are about a team's session that the runner was put into or is invited to */
export const countNewSessions = (notices: readonly AppNotification[]): number =>
  notices.filter(
    (notice) => !notice.isRead && (notice.type === 'TEAM_PLAN_JOINED' || invitesToSession(notice)),
  ).length
