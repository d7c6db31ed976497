import { expect, test } from 'vitest'
import type { DirectMessage } from '@/lib/api/talk'
import { menuFor } from './message-menu'

const friends = { level: 'FRIEND', canSend: true, canSendRich: true, waitingForReply: false } as const
const said: DirectMessage = {
  id: 1,
  senderId: 7,
  recipientId: 9,
  kind: 'TEXT',
  clientRequestId: 'a',
  createdAt: '2026-12-24T09:00:00Z',
  deleted: false,
  mine: true,
}

test.each([
  ['an own one that can still be taken back', { recallable: true }, ['回复', '复制', '转发', '撤回']],
  ['an own one of yesterday', {}, ['回复', '复制', '转发']],
  ['a friend’s', { mine: false }, ['回复', '复制', '转发', '举报']],
])('%s', (_, message, labels) =>
  expect(menuFor({ ...said, ...message }, friends).map(({ label }) => label)).toEqual(labels),
)
