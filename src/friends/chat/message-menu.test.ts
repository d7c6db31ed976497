/*
 * Lays small changes over one plain text message and compares the labels that `menuFor` returns,
 * including their order, with the expected ones. All cases share one access object, so they differ
 * only in the message.
 */
import { expect, test } from 'vitest'
import type { DirectMessage } from '@/lib/api/talk'
import { menuFor } from './message-menu'

const friends = { level: 'FRIEND', canSend: true, canSendRich: true, waitingForReply: false } as const
const said: DirectMessage = {
  id: 1,
  senderId: 7,
  recipientId: 9,
  kind: 'TEXT',
  body: '到了',
  clientRequestId: 'a',
  createdAt: '2026-12-24T09:00:00Z',
  deleted: false,
  mine: true,
}

// An answered question can be copied and forwarded although its body is null, while a pending one
// leaves only the reply. 举报 depends on `mine` alone, so it appears once `mine` is false.
test.each([
  [
    'the runner’s own message that can still be recalled',
    { recallable: true },
    ['回复', '复制', '转发', '撤回'],
  ],
  ['the runner’s own message that can’t be recalled any more', {}, ['回复', '复制', '转发']],
  ['a friend’s message', { mine: false }, ['回复', '复制', '转发', '举报']],
  [
    'a question that the coach has answered',
    { kind: 'AI' as const, body: null, ai: { question: '歇多久', status: 'DONE', answer: '两三分钟。' } },
    ['回复', '复制', '转发'],
  ],
  [
    'a forwarded place',
    {
      kind: 'FORWARD' as const,
      body: null,
      forward: { kind: 'LOCATION' as const, location: { address: '中桥南头', latitude: 0, longitude: 0 } },
    },
    ['回复', '复制', '转发'],
  ],
  [
    'a question that he is still answering',
    { kind: 'AI' as const, body: null, ai: { question: '歇多久', status: 'PENDING' } },
    ['回复'],
  ],
])('the menu of %s offers only what can be done with the message', (_, message, labels) =>
  expect(menuFor({ ...said, ...message }, friends).map(({ label }) => label)).toEqual(labels),
)
