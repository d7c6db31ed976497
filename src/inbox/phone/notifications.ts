import { openDiscussion } from '@/discussion/open'
import { discussionPreviewText } from '@/discussion/preview'
import { cachedDiscussion, discussionOnScreen } from '@/discussion/reading'
import { openChat } from '@/friends/open'
import { chatOnScreen } from '@/friends/reading'
import { friendsApi } from '@/lib/api/friends'
import { notificationApi } from '@/lib/api/notifications'
import { discussionApi, type DiscussionMessage } from '@/lib/api/team-discussion'
import { isNativeApp, nativePlugins } from '@/lib/host/native'
import { openPage } from '@/lib/navigation'
import { runnerId } from '@/lib/session'
import { readOwnTeams } from '@/training/teams/own-teams'
import { isDiscussionNotificationsEnabled } from './enabled'
import {
  directMessageNotifications,
  discussionNotification,
  inboxLocalNotifications,
  notificationIdFor,
  parseNotificationTap,
  unreadSnapshot,
  type LocalNotificationItem,
  type TeamNews,
  type UnreadCounts,
} from './items'
import { CHANNEL_ID, discussionNotificationPermission, ensureDiscussionChannel } from './permission'

const LOOK_EVERY_MS = 30_000

async function show(items: readonly LocalNotificationItem[]) {
  if (!items.length || (await discussionNotificationPermission()) !== 'granted') return
  if (!isNativeApp()) {
    await Promise.all(items.map(showInBrowser))
    return
  }
  await ensureDiscussionChannel()
  const { LocalNotifications } = await nativePlugins()
  await LocalNotifications.schedule({
    notifications: items.map((item) => {
      const { title, body } = item
      return { id: notificationIdFor(item), title, body, channelId: CHANNEL_ID, extra: extraOf(item) }
    }),
  })
}
/** What `goTo` gets when the notification is tapped */
const extraOf = ({ kind, teamId = null, userId = null, messageId = null, runId }: LocalNotificationItem) => ({
  kind,
  teamId,
  userId,
  messageId,
  ...(runId && { runId }),
})

const SHOWN_IN_BROWSERS = ['team-mention', 'team-discussion', 'member-run']
/**
 * Browsers only show notifications of discussions and of teammates' runs, and only while the page is hidden. The service
 * worker shows them, because Chrome on Android refuses them from a page.
 */
async function showInBrowser(item: LocalNotificationItem) {
  const { kind, title, body, teamId = null, runId } = item
  if (!SHOWN_IN_BROWSERS.includes(kind) || !document.hidden) return
  const address = runId ? `/#/records/activity/${runId}/team/${teamId}` : `/#/groups/${teamId}/discussion`
  const worker = await navigator.serviceWorker?.getRegistration()
  await worker?.showNotification(title, {
    body,
    tag: kind === 'member-run' ? String(notificationIdFor(item)) : `team-discussion-${teamId}`,
    data: { ...extraOf(item), address },
  })
}

// ---- Teams' discussions ----

/** After a mention, other new messages of the same team get no notification for this long. */
const MENTIONED_MS = 120_000

/** The discussion is on the screen, scrolled to its end, so the runner sees new messages there. */
const isRead = (teamId?: number | null) =>
  discussionOnScreen.value?.teamId === teamId && discussionOnScreen.value?.isAtEnd

/** The newest message by somebody else; null unless the discussion is on the screen */
function newestIn(teamId: number): TeamNews['newest'] {
  if (discussionOnScreen.value?.teamId !== teamId) return null
  const isOthers = ({ author, deletedAt }: DiscussionMessage) =>
    author.userId !== runnerId.value && !deletedAt
  const message = cachedDiscussion(teamId)?.messages.filter(isOthers).at(-1)
  return message
    ? { author: message.author.displayName || '队友', preview: discussionPreviewText(message) }
    : null
}

const unreadTalk = (counts: Record<string, number> = {}): UnreadCounts =>
  new Map(Object.entries(counts).map(([teamId, count]) => [Number(teamId), count]))

function goTo(extra: unknown) {
  const target = parseNotificationTap(extra)
  if (!target) return
  if ('userId' in target) openChat(target.userId)
  else if ('runId' in target) openPage('activity', { id: target.runId, teamId: target.teamId })
  else openDiscussion(target.teamId, target.messageId)
}

/**
 * Shows notifications outside the app, if the runner has switched them on; a tap opens what they are about. Returns a
 * function that stops this.
 */
export function showNotifications(): () => void {
  let isOver = false
  let unread: UnreadCounts | null = null
  let unreadInTeams: UnreadCounts | null = null
  let seen: Set<number> | null = null
  /** By team, when a notification of a mention was last shown */
  const mentionedAt = new Map<number, number>()

  async function lookAtTeams(now: UnreadCounts) {
    const before = unreadInTeams
    unreadInTeams = now
    const isInformed = (teamId: number) =>
      isRead(teamId) || Date.now() - (mentionedAt.get(teamId) ?? -Infinity) < MENTIONED_MS
    const teams = (await readOwnTeams()).filter(({ id }) => !isInformed(id))
    return discussionNotification(
      before,
      now,
      teams.map(({ id, name }) => ({ id, name, newest: newestIn(id) })),
    )
  }

  async function look() {
    if (!isDiscussionNotificationsEnabled()) {
      // Otherwise, what arrives while notifications are off would be shown later.
      unread = unreadInTeams = seen = null
      return
    }
    const [friends, talks, notices] = await Promise.all([
      friendsApi.overview().catch(() => null),
      discussionApi.getDiscussionUnreadSummary().catch(() => null),
      notificationApi.list({ page: 1, size: 50 }).catch(() => null),
    ])
    if (isOver) return
    const items: LocalNotificationItem[] = []
    if (friends?.code === 200) {
      const entries = [...friends.data.friends, ...(friends.data.others ?? [])]
      const isOnScreen = ({ userId }: LocalNotificationItem) =>
        !document.hidden && userId === chatOnScreen.value
      items.push(...directMessageNotifications(unread, entries).filter((item) => !isOnScreen(item)))
      unread = unreadSnapshot(entries)
    }
    if (notices?.code === 200) {
      const { records } = notices.data
      const news = seen ? inboxLocalNotifications(records, seen) : []
      items.push(...news.filter(({ kind, teamId }) => kind !== 'team-mention' || !isRead(teamId)))
      seen = new Set([...(seen ?? []), ...records.map(({ id }) => id)])
    }
    for (const { kind, teamId } of items)
      if (kind === 'team-mention' && teamId) mentionedAt.set(teamId, Date.now())
    if (talks?.code === 200) {
      const item = await lookAtTeams(unreadTalk(talks.data.countsByTeamId)).catch(() => null)
      if (isOver) return
      if (item) items.push(item)
    }
    await show(items)
  }
  const lookQuietly = () => void look().catch(() => {})
  lookQuietly()
  const timer = setInterval(lookQuietly, LOOK_EVERY_MS)

  const listening = isNativeApp() ? listenToTaps() : null
  listening?.catch(() => {})
  const onTapInBrowser = ({ data }: MessageEvent) => goTo(data)
  navigator.serviceWorker?.addEventListener('message', onTapInBrowser)
  return () => {
    isOver = true
    clearInterval(timer)
    listening?.then((handle) => handle.remove()).catch(() => {})
    navigator.serviceWorker?.removeEventListener('message', onTapInBrowser)
  }
}

async function listenToTaps() {
  const { LocalNotifications } = await nativePlugins()
  return LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
    goTo(notification.extra),
  )
}
