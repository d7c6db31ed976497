/*
 * Converts messages in both directions between a discussion's shape and a direct message's, so
 * that one bubble can show both kinds, and a message still being sent can stand among the
 * discussion's own.
 */
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import type { DirectMessage } from '@/lib/api/talk'
import type { UnsentMessage } from '@/talk/sending/talks'

/** Turns a discussion's message into one that `DirectMessageBubble` can show. */
export function asDirectMessage(
  message: DiscussionMessage,
  viewerId: number,
  unsent?: UnsentMessage,
): DirectMessage {
  // Without `unsent`, `pending` and `failed` are both undefined. With it, a failed message is no
  // longer pending.
  const { id, author, kind, body, clientRequestId, createdAt, deletedAt, attachments, reactions } = message
  const { ai, sticker, segment, location, segmentPb, statusCard, forward, thought } = message
  const cards = { ai, sticker, segment, location, segmentPb, statusCard, forward, thought }
  return {
    id,
    senderId: author.userId,
    recipientId: 0,
    kind: kind ?? 'TEXT',
    body,
    clientRequestId: clientRequestId ?? '',
    createdAt,
    deleted: Boolean(deletedAt),
    mine: author.userId === viewerId,
    attachments,
    reactions,
    pending: unsent && !unsent.isFailed,
    failed: unsent?.isFailed,
    ...cards,
  }
}

/** Turns an unsent message into one that the discussion can show. */
export function asDiscussionMessage(
  { message, queued }: UnsentMessage,
  author: DiscussionMessage['author'],
): DiscussionMessage {
  // An unsent message keeps the team's ID in `recipientId`.
  const { id, recipientId: teamId, senderId: _, replyTo: _reply, reactions: _reactions, ...fields } = message
  // The order decides which value wins: `queued.shown` overrides the message's fields, but not the
  // four written after it.
  return { ...fields, ...queued.shown, id, teamId, author, attachments: message.attachments }
}
