/*
 * Answers with a chat's messages in three ways: by page, by what changed since a cursor, and by
 * search. The first page carries the current revision as `cursor`, which fits `since` in
 * `conversationNews`; older pages go by message id instead. All three read through `readable`, so
 * lost access hides the messages everywhere.
 */
import type { DirectConversationPage } from '../../src/lib/api/friends.ts'
import { friendPerson } from '../friendships.ts'
import { markMessageNoticesRead } from './notices.ts'
import type { World } from '../world.ts'
import { messageAccessOf } from './access.ts'
import {
  markChangedChatCards,
  markReadUpTo,
  messageFor,
  messagesBetween,
  revisionNow,
  type StoredMessage,
} from './messages.ts'
import { lastRunTogether } from './together.ts'

const PAGE_SIZE = 40

/** Between two people whose access is `NONE`, earlier messages are hidden, too. */
const readable = (world: World, userId: number, other: number): StoredMessage[] =>
  messageAccessOf(world, userId, other).level === 'NONE' ? [] : messagesBetween(world, userId, other)

export function conversationPage(
  world: World,
  userId: number,
  other: number,
  before?: number,
): DirectConversationPage {
  // Has to run before the messages and the revision are read, so that the answer includes what it
  // changes.
  markChangedChatCards(world, userId, other)
  const all = readable(world, userId, other)
  const earlier = before === undefined ? all : all.filter(({ id }) => id < before)
  // Takes the newest 40 before the limit: of 100 messages, the last 40 are returned and `hasMore`
  // is true; with exactly 40 it is false.
  const messages = earlier.slice(-PAGE_SIZE).map((message) => messageFor(world, userId, message))
  const hasMore = earlier.length > messages.length
  if (before !== undefined) return { messages, hasMore }
  return {
    person: friendPerson(world, userId, other),
    access: messageAccessOf(world, userId, other),
    runTogether: lastRunTogether(world, userId, other),
    cursor: String(revisionNow(world)),
    messages,
    hasMore,
  }
}

/** `since` is how far the runner has seen the chat, so messages up to it count as read. */
export function conversationNews(
  world: World,
  userId: number,
  other: number,
  since: number,
): DirectConversationPage {
  markChangedChatCards(world, userId, other)
  if (markReadUpTo(world, userId, other, since)) markMessageNoticesRead(world, userId, other)
  return {
    access: messageAccessOf(world, userId, other),
    cursor: String(revisionNow(world)),
    messages: readable(world, userId, other)
      .filter(({ revision }) => revision > since)
      .map((message) => messageFor(world, userId, message)),
  }
}

export function searchConversation(world: World, userId: number, other: number, words: string): number[] {
  const wanted = words.trim().toLowerCase()
  // Every text includes the empty string, so a blank search would otherwise match any message with
  // text.
  if (!wanted) return []
  return readable(world, userId, other)
    .filter(({ isRecalled, body, attachments, ai, invitePlace }) => {
      const texts = [body, ai?.question, ai?.answer, invitePlace, ...(attachments ?? []).map(textOf)]
      return !isRecalled && texts.some((text) => text?.toLowerCase().includes(wanted))
    })
    .map(({ id }) => id)
}
const textOf = ({ fileName, transcript }: NonNullable<StoredMessage['attachments']>[number]) =>
  [fileName, transcript].join(' ')
