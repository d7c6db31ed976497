import { friendsApi } from '@/lib/api/friends'
import { notificationApi } from '@/lib/api/notifications'
import { isNativeApp, nativePlugins } from '@/lib/host/native'
import { openInbox } from '../open'
import {
  directMessageNotifications,
  inboxLocalNotifications,
  notificationIdFor,
  parseNotificationTap,
  unreadSnapshot,
  type LocalNotificationItem,
  type Unread,
} from './items'
import {
  CHANNEL,
  discussionNotificationPermission,
  ensureDiscussionChannel,
  isDiscussionNotificationsEnabled,
} from './permission'

const LOOK_EVERY_MS = 30_000

async function tell(items: readonly LocalNotificationItem[]) {
  if (!items.length || (await discussionNotificationPermission()) !== 'granted') return
  if (!isNativeApp()) {
    items.forEach(showInBrowser)
    return
  }
  await ensureDiscussionChannel()
  const { LocalNotifications } = await nativePlugins()
  await LocalNotifications.schedule({
    notifications: items.map((item) => {
      const { kind, title, body, teamId = null, userId = null, messageId = null } = item
      const extra = { kind, teamId, userId, messageId }
      return { id: notificationIdFor(item), title, body, channelId: CHANNEL, extra }
    }),
  })
}

/** Browsers tell of the teams' talk alone, and only while another page is in front. */
function showInBrowser({ kind, title, body, teamId }: LocalNotificationItem) {
  if (kind !== 'team-mention' || !document.hidden) return
  const notice = new Notification(title, { body, tag: `team-discussion-${teamId}` })
  notice.addEventListener('click', () => {
    window.focus()
    openInbox()
  })
}

/** The phone tells what others write, if the runner wants that. Until there are chats, a press leads to the inbox. Answers how to stop. */
export function tellOutside(): () => void {
  let isOver = false
  let unread: Unread | null = null
  let seen: Set<number> | null = null

  async function look() {
    if (!isDiscussionNotificationsEnabled()) {
      // What came meanwhile isn't told later.
      unread = seen = null
      return
    }
    const [friends, notices] = await Promise.all([
      friendsApi.overview().catch(() => null),
      notificationApi.list({ page: 1, size: 50 }).catch(() => null),
    ])
    if (isOver) return
    const items: LocalNotificationItem[] = []
    if (friends?.code === 200) {
      const entries = [...friends.data.friends, ...(friends.data.others ?? [])]
      items.push(...directMessageNotifications(unread, entries))
      unread = unreadSnapshot(entries)
    }
    if (notices?.code === 200) {
      const { records } = notices.data
      if (seen) items.push(...inboxLocalNotifications(records, seen))
      seen = new Set([...(seen ?? []), ...records.map(({ id }) => id)])
    }
    await tell(items)
  }
  const lookQuietly = () => void look().catch(() => {})
  lookQuietly()
  const timer = setInterval(lookQuietly, LOOK_EVERY_MS)

  const listening = isNativeApp() ? listenToTaps() : null
  listening?.catch(() => {})
  return () => {
    isOver = true
    clearInterval(timer)
    listening?.then((handle) => handle.remove()).catch(() => {})
  }
}

async function listenToTaps() {
  const { LocalNotifications } = await nativePlugins()
  return LocalNotifications.addListener(
    'localNotificationActionPerformed',
    ({ notification }) => parseNotificationTap(notification.extra) && openInbox(),
  )
}
