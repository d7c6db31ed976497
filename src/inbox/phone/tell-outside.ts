/*
 * Polls friends' conversations and the inbox every 30 seconds and turns what is new into
 * notifications of the phone or the browser. `tellOutside` runs the loop; each `look` compares
 * fresh answers with the `unread` and `seen` kept from earlier looks and hands the difference to
 * `tell`, which picks the platform. In the native app a press comes back through `listenToTaps` to
 * `goTo`, carrying the ids that `tell` put into `extra`; in the browser each notification has its
 * own click handler.
 */
import { openDiscussion } from '@/discussion/open'
import { openChat } from '@/friends/open'
import { chatOnScreen } from '@/friends/reading'
import { friendsApi } from '@/lib/api/friends'
import { notificationApi } from '@/lib/api/notifications'
import { isNativeApp, nativePlugins } from '@/lib/host/native'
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
  // Permission is read again for each batch, because it can be withdrawn in the settings while the
  // loop runs.
  if (!items.length || (await discussionNotificationPermission()) !== 'granted') return
  if (!isNativeApp()) {
    items.forEach(showInBrowser)
    return
  }
  // Newer Android drops a notification whose channel doesn't exist, so the channel comes before
  // scheduling.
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
function showInBrowser({ kind, title, body, teamId = null, messageId = null }: LocalNotificationItem) {
  if (kind !== 'team-mention' || !document.hidden) return
  // A notification with the same tag replaces the earlier one, so each team has at most one on
  // screen.
  const notice = new Notification(title, { body, tag: `team-discussion-${teamId}` })
  notice.addEventListener('click', () => {
    window.focus()
    if (teamId) openDiscussion(teamId, messageId)
  })
}

function goTo(extra: unknown) {
  const target = parseNotificationTap(extra)
  if (!target) return
  if ('userId' in target) openChat(target.userId)
  else openDiscussion(target.teamId, target.messageId)
}

/** The phone tells what others write, if the runner wants that; a press leads to it. Answers how to stop. */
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
    // Each request fails on its own: the other is still used, and the failed one keeps its old
    // snapshot, so the next good answer is compared with that.
    const [friends, notices] = await Promise.all([
      friendsApi.overview().catch(() => null),
      notificationApi.list({ page: 1, size: 50 }).catch(() => null),
    ])
    if (isOver) return
    const items: LocalNotificationItem[] = []
    if (friends?.code === 200) {
      const entries = [...friends.data.friends, ...(friends.data.others ?? [])]
      const isRead = ({ userId }: LocalNotificationItem) => !document.hidden && userId === chatOnScreen.value
      items.push(...directMessageNotifications(unread, entries).filter((item) => !isRead(item)))
      unread = unreadSnapshot(entries)
    }
    if (notices?.code === 200) {
      const { records } = notices.data
      if (seen) items.push(...inboxLocalNotifications(records, seen))
      // The first look only fills `seen` and tells nothing from the inbox. Later ids are added
      // instead of replacing the set, so a notice that slips out of the newest 50 and back in is
      // still known.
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
    // The listener is registered asynchronously. Waiting for its handle also removes it when the
    // stop comes before registration has finished.
    listening?.then((handle) => handle.remove()).catch(() => {})
  }
}

async function listenToTaps() {
  const { LocalNotifications } = await nativePlugins()
  return LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
    goTo(notification.extra),
  )
}
