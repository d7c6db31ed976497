/*
 * Checks which menu entries actionsFor gives a reader, a leader and an author, and in which order.
 * Each row overrides part of one plain text message, pairs it with a viewer and lists the labels
 * expected.
 */
import { expect, test } from 'vitest'
import type { SharedStretch } from '@/lib/api/talk'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { actionsFor } from './message-actions'

/**
 * User 4 is the author, so viewer 7 looks at somebody else's message and viewer 4 at their own.
 */
const said = { id: 1, teamId: 501, kind: 'TEXT', body: '到了', author: { userId: 4 }, createdAt: '' } as const
const offered = (message: Partial<DiscussionMessage>, viewer: { viewerId: number; leads: boolean }) =>
  actionsFor({ ...said, ...message }, viewer).map(({ label }) => label)

// The lists are compared whole, so an entry too many or in another place fails too. The last row
// has a null body and no permission flags, which leaves only the reply and the entry that its
// segment's activity brings.
test.each([
  [
    'a member who reads a message',
    {},
    { viewerId: 7, leads: false },
    ['回复', '复制', '转发', '私聊', '举报', '屏蔽此人'],
  ],
  [
    'the captain who reads a message',
    { viewerCanDelete: true, pinnedAt: '2026-12-24T09:00:00Z' },
    { viewerId: 7, leads: true },
    ['回复', '复制', '转发', '私聊', '取消置顶', '删除', '举报', '屏蔽此人'],
  ],
  [
    'the author of a message',
    { viewerCanEdit: true, viewerCanDelete: true },
    { viewerId: 4, leads: false },
    ['回复', '复制', '转发', '编辑', '删除'],
  ],
  [
    'the author of a message about a part of a run',
    { kind: 'SEGMENT' as const, body: null, segment: { activity: { activityId: 9 } } as SharedStretch },
    { viewerId: 4, leads: false },
    ['回复', '圈一段'],
  ],
])('%s is offered only the actions that they may take', (_, message, viewer, labels) =>
  expect(offered(message, viewer)).toEqual(labels),
)
