/*
 * Decides which notifications to show outside the app and what they say, without showing any or
 * keeping state. The caller passes in what it knew before, as unread counts or seen notice ids,
 * and gets items for what is new. `notificationIdFor` then gives an item its id, and
 * `parseNotificationTap` reads the data that came back with a tap. The caller must store the new
 * state after each look, or the same news is reported again.
 */
import type { FriendEntry } from '@/lib/api/friends'
import type { AppNotification } from '@/lib/api/notifications'
import { isRecord, trimmedText } from '@/lib/checks'
import { directMessagePreview, runInviteWhenText } from '@/talk/message-texts'
import { friendName } from '@/training/together/with-friends'
import { contentOf, idIn } from '../notices/notice'

/** The rules for notifications outside the app; `notifications.ts` shows them. */

export interface LocalNotificationItem {
  kind: 'direct-message' | 'run-invite' | 'team-mention' | 'team-signup' | 'team-discussion' | 'member-run'
  title: string
  body: string
  userId?: number | null
  teamId?: number | null
  messageId?: number | null
  /** The run of a teammate whom the runner follows */
  runId?: number | null
}

/**
 * The prefixes keep a user and a team with the same number apart.
 */
const chatKeyOf = ({ userId, teamId }: Pick<LocalNotificationItem, 'userId' | 'teamId'>) =>
  userId ? `dm:${userId}` : teamId ? `team:${teamId}` : null

/** One id for each event or conversation, so that a newer notification replaces the older one. */
export function notificationIdFor(item: Omit<LocalNotificationItem, 'title' | 'body'>): number {
  const { kind, messageId, runId, teamId, userId } = item
  // Messages of one conversation replace each other, while mentions, runs and the like each stand
  // for themselves.
  const isOneEvent = kind !== 'direct-message' && kind !== 'team-discussion'
  // The most specific id comes first. A run of team 12 with run id 5 gets the key `member-run:5`,
  // so a second run of that team doesn't replace it.
  const event = runId ?? messageId ?? teamId ?? userId ?? 0
  const key = `${kind}:${isOneEvent ? event : (chatKeyOf(item) ?? 'none')}`
  let hash = 0
  // `Math.imul` and `| 0` keep the hash a signed 32-bit integer, so the same key gives the same id
  // on every device and after every restart.
  for (const sign of key) hash = (Math.imul(hash, 31) + sign.charCodeAt(0)) | 0
  // The result lies between 0 and 2,147,482,999 and fits the signed 32-bit ids of Android. Even
  // the lowest hash, -2,147,483,648, is harmless: it becomes 648.
  return Math.abs(hash) % 2_147_483_000
}

export type NotificationTarget =
  | { userId: number }
  | { runId: number; teamId: number | null }
  | { teamId: number; messageId: number | null }

/** Where a tapped notification leads, from the data that it carries */
export function parseNotificationTap(extra: unknown): NotificationTarget | null {
  // The data comes from outside the type system, hence `unknown` and the checks on each field.
  if (!isRecord(extra)) return null
  const [userId, teamId, messageId, runId] = ['userId', 'teamId', 'messageId', 'runId'].map((field) =>
    idIn(extra, field),
  )
  // The order decides when several ids are present: a chat wins over a run, and a run over its
  // team, which is only passed along.
  if (userId) return { userId }
  if (runId) return { runId, teamId: teamId ?? null }
  // A mention leads to its message, a general discussion notification only to the discussion.
  // Without a user, run or team there is nowhere to go.
  return teamId ? { teamId, messageId: extra.kind === 'team-discussion' ? null : messageId! } : null
}

export type UnreadCounts = ReadonlyMap<number, number>
export const unreadSnapshot = (entries: readonly FriendEntry[]): UnreadCounts =>
  new Map(entries.map(({ person, unread }) => [person.user.id, unread || 0]))

/**
 * One notification for each conversation with more unread messages than `before`; none the first time, when `before` is
 * null.
 */
export function directMessageNotifications(
  before: UnreadCounts | null,
  entries: readonly FriendEntry[],
): LocalNotificationItem[] {
  if (!before) return []
  return entries.flatMap(({ person, unread, lastMessage }): LocalNotificationItem[] => {
    const userId = person.user.id
    // A chat that is missing from `before` counts from zero, so its first message is news.
    const count = (unread || 0) - (before.get(userId) ?? 0)
    // The count falls when the runner reads messages, so the difference can be negative.
    if (count <= 0) return []
    const name = friendName(person)
    // An invitation from the other person goes ahead of the count, even if several messages are
    // new. One that is the runner's own or deleted falls through to the ordinary text.
    if (lastMessage?.kind === 'RUN_INVITE' && !lastMessage.mine && !lastMessage.deleted) {
      const body = runInviteWhenText(lastMessage) || '点开看看时间地点'
      return [{ kind: 'run-invite', title: `${name} 约你跑步`, body, userId, messageId: lastMessage.id }]
    }
    // From 1 to 4 unread messages the text is 3 条新消息; a single new one is previewed instead.
    const body = count > 1 ? `${count} 条新消息` : directMessagePreview(lastMessage) || '发来一条新消息'
    return [{ kind: 'direct-message', title: name, body, userId }]
  })
}

/** A team's name, and its newest message if that is known */
export interface TeamNews {
  id: number
  name: string
  newest?: { author: string; preview: string } | null
}

/**
 * At most one notification, even if several discussions have more unread messages than `before`: it is for the last of
 * these `teams`.
 */
export function discussionNotification(
  before: UnreadCounts | null,
  now: UnreadCounts,
  teams: readonly TeamNews[],
): LocalNotificationItem | null {
  if (!before) return null
  const countOf = ({ id }: TeamNews) => (now.get(id) ?? 0) - (before.get(id) ?? 0)
  // The order of `teams` decides, not the number or the age of the messages. Teams that the caller
  // left out can't be chosen.
  const team = teams.filter((one) => countOf(one) > 0).at(-1)
  if (!team) return null
  const { id: teamId, name, newest } = team
  const count = countOf(team)
  const news = count > 1 ? `${count} 条新讨论消息` : '有一条新讨论消息'
  const body = newest ? `${newest.author}: ${newest.preview}` : news
  return { kind: 'team-discussion', title: name ? `${name} 新消息` : '团队新消息', body, teamId }
}

/** The notifications for new notices; most kinds of notices have none. */
export function inboxLocalNotifications(
  notices: readonly AppNotification[],
  seen: ReadonlySet<number>,
): LocalNotificationItem[] {
  return notices.flatMap((notice): LocalNotificationItem[] => {
    // `seen` keeps a notice that stays unread from being announced at each look.
    if (notice.isRead || seen.has(notice.id)) return []
    const content = contentOf(notice)
    const text = trimmedText(content.text)
    const [teamId, messageId] = [idIn(content, 'teamId'), idIn(content, 'messageId')]
    const { type, title, id } = notice
    // Without a team id a tap would have no target, so the notice matches none of the branches and
    // gets no notification.
    if (type === 'TEAM_MENTION' && teamId)
      return [
        {
          kind: 'team-mention',
          title: title || '有人 @了你',
          body: text || '在团队讨论里 @了你',
          teamId,
          messageId,
        },
      ]
    if (type === 'TEAM_SIGNUP' && teamId)
      return [
        {
          kind: 'team-signup',
          title: title || '活动报名',
          body: text || '你报名的活动快开始了',
          teamId,
          messageId,
        },
      ]
    // The upload is announced only if it names the run, since the tap opens that run.
    const runId = idIn(content, 'trainResultId')
    if (type === 'TEAM_ACTIVITY_UPLOADED' && runId)
      return [
        {
          kind: 'member-run',
          title: `${trimmedText(content.targetName) || '有成员'} 上传了新训练`,
          body: trimmedText(content.activityName) || '点击查看训练动态',
          teamId,
          runId,
        },
      ]
    const userId = idIn(content, 'fromUserId')
    // If no message is named, the notice's own id takes its place. Otherwise `notificationIdFor`
    // would fall back on the user id, and two reminders about the same friend would replace each
    // other.
    if (type === 'SOCIAL' && content.event === 'RUN_INVITE_REMINDER' && userId)
      return [
        {
          kind: 'run-invite',
          title: title || '约跑快开始了',
          body: text || '一小时后开跑',
          userId,
          messageId: messageId ?? id,
        },
      ]
    return []
  })
}
