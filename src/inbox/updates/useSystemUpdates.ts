/*
 * Joins the update texts in the client with the ids that the service has stored as read. Marking
 * writes to the cache first, then to the service, and `updates` and `unreadCount` follow the
 * cache.
 */
import { computed } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { systemUpdateApi } from '@/lib/api/notifications'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { SYSTEM_UPDATES, systemUpdatesWithReadState } from './system-updates'

const KEY = ['system-updates', 'read']
const ALL = SYSTEM_UPDATES.map(({ id }) => id)

/** Strivon's release notes, and which of them the runner has read on any device */
export function useSystemUpdates() {
  const user = useUserStore()
  const { data: readIds } = useRead(KEY, systemUpdateApi.listRead)
  /** Until the service has answered, nothing counts as new. */
  const updates = computed(() => systemUpdatesWithReadState(readIds.value ?? ALL, user.userInfo?.createdAt))
  const unreadCount = computed(() => updates.value.filter(({ isRead }) => !isRead).length)

  const { write } = useWrite(systemUpdateApi.markRead, {
    failed: '公告已读没能保存，请稍后再试',
    parallel: true,
  })
  async function markRead(ids: string[]) {
    const before = readIds.value
    // Skipped until the ids have loaded: a cache with only the new ids would make all the other
    // updates look unread.
    if (before) await cacheAnswer([...before, ...ids], ...KEY)
    // A write that gives no data falls back to `before`, which takes the early mark back.
    const known = (await write(ids))?.data ?? before
    if (known) await cacheAnswer(known, ...KEY)
  }
  const markAllRead = () => markRead(updates.value.filter(({ isRead }) => !isRead).map(({ id }) => id))
  return { updates, unreadCount, markRead, markAllRead }
}
