/*
 * Holds the conversations of each runner in a world and turns them into what the client gets: list
 * entries, full records, pages of messages, extras for a reply, ETags and mentions of an activity.
 * `conversationsOf` fills a runner's list on first use and afterwards returns that same list. The
 * records are built anew from the live conversation on each request, so a change to it shows in
 * the next one.
 */
import { createHash } from 'node:crypto'
import type {
  ActivityMention,
  ConversationExtras,
  ConversationRecord,
  MessagePage,
} from '../../../src/lib/api/coach.ts'
import { shareOf } from '../../shares.ts'
import { worldPart, type World } from '../../world.ts'
import type { Conversation } from '../conversation.ts'
import { sourceRecordOf } from '../desk/desk.ts'
import { earlierConversations } from './earlier.ts'
import { subjectOf } from '../subject.ts'
import { isAboutActivity } from '../read-tools.ts'

const conversations = worldPart('coach-conversations', () => new Map<number, Conversation[]>())

/** A runner's conversations, the latest first */
export function conversationsOf(world: World, userId: number): Conversation[] {
  const all = conversations(world)
  let own = all.get(userId)
  // Made up once per runner and world. From then on the stored array counts, and new ids aren't
  // given out again.
  if (!own) all.set(userId, (own = earlierConversations(world, userId)))
  // Sorts the stored array in place on each call, as `updatedAt` may have changed since the last
  // one. Callers get that array itself, not a copy.
  return own.sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))
}

// ---- Records for the client ----

/** A conversation as lists show it */
export function conversationSummaryOf(world: World, conversation: Conversation): ConversationRecord {
  const { id, userId, title, titleSource, titleGeneratedAt, createdAt, contextRef } = conversation
  const share = shareOf(world, { kind: 'conversation', id, userId })
  const { desk, sourceScope } = conversation
  return {
    id,
    title,
    titleSource,
    titleGeneratedAt,
    createdAt,
    contextRef: contextRef && { ...contextRef, ...subjectOf(world, userId, contextRef) },
    shareToken: share?.token ?? null,
    shareEnabled: share?.isEnabled ?? false,
    sharedAt: share?.updatedAt ?? null,
    sourceCount: desk.length,
    sourceScope,
  }
}

/** A conversation with its last messages, or with all of them */
export function recordOf(world: World, conversation: Conversation, limit = Infinity): ConversationRecord {
  const { messages, hasMoreBefore } = messagePageOf(conversation, { limit })
  return {
    ...conversationSummaryOf(world, conversation),
    messages,
    hasMoreBefore,
    sources: conversation.desk.map(sourceRecordOf),
  }
}

/**
 * The last messages of a conversation, or those before, after or around a certain one. A page begins with a question,
 * except with `after`.
 */
export function messagePageOf(
  { messages }: Conversation,
  {
    before,
    after,
    around,
    limit,
  }: Partial<Record<'before' | 'after' | 'around', string>> & { limit: number },
): MessagePage {
  const placeOf = (id: string) => messages.findIndex((message) => message.id === id)
  const roles = messages.map(({ role }) => role)
  // The place of the last question at or before `place`, or 0 if there is none. With 10 messages,
  // questions at the even places and a limit of 3, the last page would start at 7, an answer; it
  // starts at 6 instead and holds 4 messages. So a page can exceed its limit. An infinite limit
  // gives a negative place, which ends up as 0.
  const questionAt = (place: number) =>
    Math.max(0, roles.slice(0, Math.max(0, place) + 1).lastIndexOf('USER'))
  // If several are given, `after` wins over `around`, and `around` over `before`. The message that
  // `after` or `before` names is left out itself, so adjoining pages don't repeat it.
  const [from, to] = after
    ? [placeOf(after) + 1, placeOf(after) + 1 + limit]
    : around
      ? [questionAt(placeOf(around) - limit / 2), placeOf(around) + limit / 2]
      : before
        ? [questionAt(placeOf(before) - limit), placeOf(before)]
        : [questionAt(messages.length - limit), messages.length]
  // With `after`, `to` may lie beyond the end: `slice` stops at the last message, and
  // `hasMoreAfter` is false.
  return { messages: messages.slice(from, to), hasMoreBefore: from > 0, hasMoreAfter: to < messages.length }
}

export function extrasOf(conversation: Conversation): ConversationExtras {
  const { id, title, titleSource, titleGeneratedAt, messages } = conversation
  // Assistant messages without text are passed over, so the chips and the id come from the last
  // one that says something.
  const reply = messages.filter(({ role, content }) => role === 'ASSISTANT' && content?.trim()).at(-1)
  return {
    id,
    title,
    titleSource,
    titleGeneratedAt,
    replyChips: reply?.replyChips ?? null,
    lastAssistantMessageId: reply?.id ?? null,
  }
}

/** An ETag for this state of the conversation */
export const conversationEtagOf = (record: ConversationRecord) =>
  `"${createHash('sha1').update(JSON.stringify(record)).digest('base64url')}"`

// ---- Conversations that refer to an activity ----

export function mentionsOf(
  world: World,
  userId: number,
  activityId: number,
): (ActivityMention & Pick<Conversation, 'title' | 'updatedAt'>)[] {
  const sourceOf = ({ contextRef, messages }: Conversation) => {
    // Checked first, so a conversation that is about the activity and has also read it is listed
    // once, as ANCHOR.
    if (contextRef?.trainResultId === activityId) return 'ANCHOR'
    const isRead = messages.some(
      ({ role, content }) => role === 'TOOL' && isAboutActivity(JSON.parse(content!), activityId),
    )
    return isRead ? 'READ' : null
  }
  return conversationsOf(world, userId).flatMap((conversation) => {
    const source = sourceOf(conversation)
    const { id: conversationId, title, updatedAt } = conversation
    return source ? [{ conversationId, title, source, updatedAt }] : []
  })
}
