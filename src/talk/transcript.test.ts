/*
 * Checks the rows of a conversation and the merging of message lists. The messages carry just the
 * fields that the functions read, with times chosen around midnight and around the gap that ends a
 * group.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DirectMessage } from '@/lib/api/talk'
import { buildTranscriptItems, insertUnreadMarker, mergeChatMessages, mergeMessagesById } from './transcript'

beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

/**
 * `time` holds day and clock time: `23T23:58` becomes 23 December 2026, 23:58.
 */
const at = (id: number, time: string, userId = 1) => ({
  id,
  createdAt: `2026-12-${time}:00+08:00`,
  author: { userId },
})

test('days and new messages get a heading, and messages that one author sends in quick succession are grouped', () => {
  // Messages 1 and 2 are three minutes apart and stay a group across midnight, although a date
  // comes between them. Six minutes separate 4 from 5, and 6 has another author. The first one is
  // from another year, so its heading names the year.
  const messages = [
    { ...at(0, ''), createdAt: '2025-12-23T18:00:00+08:00' },
    at(1, '23T23:58'),
    at(2, '24T00:01'),
    at(3, '24T10:00'),
    at(4, '24T10:03'),
    at(5, '24T10:09'),
    at(6, '24T10:10', 2),
  ]
  const items = insertUnreadMarker(buildTranscriptItems(messages), 5)
  expect(items.map((item) => (item.type === 'message' ? item.groupPosition : item.label))).toEqual([
    '2025年12月23日周二',
    'single',
    '12月23日周三',
    'first',
    '12月24日周四',
    'last',
    'first',
    'last',
    '以下为新消息',
    'single',
    'single',
  ])
})

test('copies of a message are merged, and unsent messages come last', () => {
  // The copies of 4 become one, and the unsent -5 stays ahead of -2.
  expect(mergeMessagesById([{ id: 4 }, { id: -2 }], [{ id: -5 }, { id: 4 }, { id: 2 }])).toEqual(
    [2, 4, -5, -2].map((id) => ({ id })),
  )
  const message = (id: number, more: Partial<DirectMessage>) =>
    ({ id, createdAt: '2026-12-24T10:00:00Z', clientRequestId: '', mine: false, ...more }) as DirectMessage
  // Message 8 replaces the pending one through the key `x`. Message 9 has the same key but isn't
  // the runner's own, so it remains separate.
  const merged = mergeChatMessages(
    [message(-1, { mine: true, clientRequestId: 'x', pending: true }), message(7, {})],
    [message(8, { mine: true, clientRequestId: 'x' }), message(9, { clientRequestId: 'x' })],
  )
  expect(merged.map(({ id }) => id)).toEqual([7, 8, 9])
})
