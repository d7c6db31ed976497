/*
 * Works out which notice, if any, should open the inbox by itself, and reports what was in it when
 * it opens.
 */
import { useDiscussionUnread } from '@/discussion/open'
import { sumOf } from '@/lib/checks'
import { computed, ref } from 'vue'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { countNewSessions, nextDigestNotificationId } from './digest'
import { useNewestNotices } from './reading'

/** Opens the inbox once for all urgent notices since the last time. The inbox itself stores what it has shown. */
export function useDigest() {
  const userId = runnerId.value!
  const { data: newest } = useNewestNotices()
  const { data: discussions } = useDiscussionUnread()
  const shown = ref<number | null>(null)
  const next = computed(() => nextDigestNotificationId(userId, newest.value?.records ?? []))
  // `shown` holds the value steady while the inbox is open. If 41 was due and reading it changes
  // `next` to null, this stays 41 until `onClose`.
  return {
    due: computed(() => shown.value ?? next.value),
    onShow() {
      shown.value = next.value
      // Needs loaded notices, so `onShow` must not be called before they have arrived.
      const unread = newest.value!.records.filter(({ isRead }) => !isRead)
      const planCount = countNewSessions(unread)
      const teammateCount = unread.filter(({ type }) => type === 'TEAM_ACTIVITY_UPLOADED').length
      // The group count is what remains: 10 unread with 3 sessions and 2 uploads leave 5.
      const groupCount = unread.length - planCount - teammateCount
      trackEvent('notification_digest_shown', {
        trigger: 'auto',
        planCount,
        groupCount,
        teammateCount,
        chatCount: sumOf(Object.values(discussions.value?.countsByTeamId ?? {})),
      })
    },
    onClose() {
      shown.value = null
    },
  }
}
