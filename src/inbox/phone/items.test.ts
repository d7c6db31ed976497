import { expect, test } from 'vitest'
import type { FriendEntry, LastMessage } from '@/lib/api/friends'
import { directMessageNotifications, notificationIdFor, parseNotificationTap, unreadSnapshot } from './items'

const friend = (id: number, unread: number, message: Partial<LastMessage>): FriendEntry => ({
  person: { user: { id, name: `runner${id}`, nickname: '沈南星' } },
  unread,
  lastMessage: { id: 9, mine: false, kind: 'TEXT', body: '明早跑吗', createdAt: '', ...message },
})

test('one notice a conversation, and none for what was there before or read elsewhere', () => {
  const before = [friend(1, 1, {}), friend(2, 0, {}), friend(3, 5, {}), friend(4, 0, {})]
  const now = [
    friend(1, 4, {}),
    friend(2, 1, {}),
    friend(3, 2, {}),
    friend(4, 1, { kind: 'RUN_INVITE', invitePlace: '中桥南头' }),
  ]
  expect(directMessageNotifications(null, now)).toEqual([])
  expect(directMessageNotifications(unreadSnapshot(before), now)).toMatchObject([
    { userId: 1, title: '沈南星', body: '3 条新消息' },
    { userId: 2, body: '明早跑吗' },
    { userId: 4, kind: 'run-invite', title: '沈南星 约你跑步', body: '中桥南头', messageId: 9 },
  ])
})

test('a newer notice takes the place of the older one of the same talk', () => {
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
  [{ userId: 0, teamId: -1 }, null],
  ['team', null],
])('%j leads to %j', (extra, target) => {
  expect(parseNotificationTap(extra)).toEqual(target)
})
