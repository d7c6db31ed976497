/*
 * Checks the rules for notifications outside the app: which changes in unread counts give one,
 * what it says, which id it has and where a tap leads. The functions get both the earlier and the
 * current state as arguments, so the cases need no timers or network. `friend` builds a chat whose
 * last message can be altered field by field.
 */
import { expect, test } from 'vitest'
import type { FriendEntry, LastMessage } from '@/lib/api/friends'
import {
  directMessageNotifications,
  discussionNotification,
  inboxLocalNotifications,
  notificationIdFor,
  parseNotificationTap,
  unreadSnapshot,
  type TeamNews,
} from './items'

const friend = (id: number, unread: number, message: Partial<LastMessage>): FriendEntry => ({
  person: { user: { id, name: `runner${id}`, nickname: '沈南星' } },
  unread,
  lastMessage: { id: 9, mine: false, kind: 'TEXT', body: '明早跑吗', createdAt: '', ...message },
})

test('each chat with more unread messages than before gets one notification', () => {
  // Runner 3 goes from 5 to 2, which means reading, not news. Runners 4 to 6 are absent here and
  // count from zero.
  const before = [friend(1, 1, {}), friend(2, 0, {}), friend(3, 5, {})]
  const now = [
    friend(1, 4, {}),
    friend(2, 1, {}),
    friend(3, 2, {}),
    friend(4, 1, { kind: 'RUN_INVITE', invitePlace: '中桥南头' }),
    friend(5, 1, { kind: 'RUN_INVITE' }),
    friend(6, 1, { kind: 'RUN_INVITE', invitePlace: '中桥南头', deleted: true }),
  ]
  // Without an earlier snapshot nothing can be called new, so old unread messages stay silent.
  expect(directMessageNotifications(null, now)).toEqual([])
  // The lengths must match as well, so this also proves that runner 3 gets nothing. The deleted
  // invitation of runner 6 is treated as an ordinary message.
  expect(directMessageNotifications(unreadSnapshot(before), now)).toMatchObject([
    { userId: 1, title: '沈南星', body: '3 条新消息' },
    { userId: 2, body: '明早跑吗' },
    { userId: 4, kind: 'run-invite', title: '沈南星 约你跑步', body: '中桥南头', messageId: 9 },
    { userId: 5, kind: 'run-invite', body: '点开看看时间地点' },
    { userId: 6, kind: 'direct-message', body: '对方撤回了一条消息' },
  ])
})

test('if several teams have new messages, one notification is shown: for the last team in the list, with its newest message if that is loaded', () => {
  const teams = [
    { id: 5, name: '江湾跑团' },
    { id: 6, name: '周三夜跑' },
  ]
  // Each case starts with 2 unread messages in team 5 and none in team 6.
  const notificationFor = (now: [number, number][], of: readonly TeamNews[] = teams) =>
    discussionNotification(new Map([[5, 2]]), new Map(now), of)
  expect(discussionNotification(null, new Map([[5, 3]]), teams)).toBeNull()
  expect(notificationFor([[5, 2]])).toBeNull()
  expect(notificationFor([[5, 3]])).toMatchObject({
    teamId: 5,
    title: '江湾跑团 新消息',
    body: '有一条新讨论消息',
  })
  expect(
    notificationFor([
      [5, 9],
      [6, 3],
    ]),
  ).toMatchObject({ teamId: 6, body: '3 条新讨论消息' })
  const newest = { author: '高明', preview: '谁的水壶' }
  // Two messages are new, but the loaded one takes precedence over the count. The empty team name
  // leads to the general title.
  expect(notificationFor([[5, 4]], [{ id: 5, name: '', newest }])).toMatchObject({
    title: '团队新消息',
    body: '高明: 谁的水壶',
  })
})

test('a notification about a sign-up says that it begins soon only if the notice does', () => {
  const notice = (id: number, title: string, text: string) =>
    ({ id, type: 'TEAM_SIGNUP', title, content: { teamId: 5, text }, isRead: false, createdAt: '' }) as const
  const deleted = notice(1, '活动报名', '周日长距离 的报名已删除')
  const soon = notice(2, '报名的活动快开始了', '周日长距离 一小时后开始')
  // Nothing has been seen and both are unread, so the titles and texts come through unchanged.
  expect(inboxLocalNotifications([deleted, soon], new Set())).toMatchObject([
    { title: '活动报名', body: '周日长距离 的报名已删除' },
    { title: '报名的活动快开始了', body: '周日长距离 一小时后开始' },
  ])
})

test('notifications of a conversation always have the same id, so that a new one replaces the previous one', () => {
  // The numbers are fixed on purpose: with another hash, a new notification wouldn't replace one
  // already on the phone. The message id 99 has no influence here.
  expect(notificationIdFor({ kind: 'team-discussion', teamId: 7, messageId: 99 })).toBe(842440068)
  expect(notificationIdFor({ kind: 'direct-message', userId: 42 })).toBe(1351208696)
})

test.each([
  [{ userId: '12', teamId: 3 }, { userId: 12 }],
  [
    { kind: 'team-mention', teamId: 12, messageId: 99 },
    { teamId: 12, messageId: 99 },
  ],
  [
    { kind: 'team-discussion', teamId: 12, messageId: 99 },
    { teamId: 12, messageId: null },
  ],
  [
    { kind: 'member-run', teamId: 12, runId: 5 },
    { runId: 5, teamId: 12 },
  ],
  [{ userId: 0, teamId: -1 }, null],
  ['team', null],
])('a tap on a notification with %j leads to %j (null: nowhere)', (extra, target) => {
  // Ids may arrive as strings, a user id wins over a team id, and 0 or a negative number counts as
  // no id.
  expect(parseNotificationTap(extra)).toEqual(target)
})
