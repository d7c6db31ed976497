/*
 * Prepares messages for display: merges loaded and incoming copies, turns the sorted list into
 * rows, and describes a message in one line. Both merges put the lists into a map in which the
 * later copy wins, one by id and the other by the request key of the runner's own messages, and
 * then sort. `buildTranscriptItems` relies on that order, since it compares each message just with
 * its neighbours, and `insertUnreadMarker` works on its finished rows. The functions return new
 * lists or the given one and change no message.
 */
import type { ChatAttachment, DirectMessage, DiscussionReference, MessageKind } from '@/lib/api/talk'
import { momentMillis, monthDayWithYear, toDateKey, type DateKey } from '@/lib/time'
import { sportLabel } from '@/training/workout/sport'
import { chatWeekday, isSoonAfter } from './chat-time'

/** The rows of a conversation: dates, the line above new messages, and messages in groups */

export interface TranscriptMessage {
  /** Below 0 until the service has the message */
  id: number
  createdAt: string
  author?: { userId: number } | null
  kind?: MessageKind | null
  reference?: DiscussionReference | null
  /**
   * Either of these two marks a message as withdrawn for `isRoomyMessage`.
   */
  deletedAt?: string | null
  deleted?: boolean
}

export type GroupPosition = 'single' | 'first' | 'middle' | 'last'
/**
 * The prefixes in the ids keep a date and a message from sharing one.
 */
export type TranscriptItem<M> =
  | { type: 'date'; id: string; label: string }
  | { type: 'unread'; id: 'unread'; label: string }
  | { type: 'message'; id: string; message: M; groupPosition: GroupPosition; roomy: boolean }

/**
 * These kinds are roomy by themselves; a message of another kind is roomy if it has a reference.
 */
const ROOMY_KINDS = new Set<MessageKind>([
  'FILE',
  'ACTIVITY',
  'SEGMENT',
  'PLAN',
  'RUN_INVITE',
  'LOCATION',
  'SEGMENT_PB',
  'STATUS',
  'FORWARD',
  'SIGNUP',
  'THOUGHT',
])

/** Cards need more room around them. */
export const isRoomyMessage = (message: Omit<TranscriptMessage, 'id' | 'createdAt'> | null | undefined) =>
  Boolean(
    message &&
    !message.deleted &&
    !message.deletedAt &&
    (message.reference || (message.kind && ROOMY_KINDS.has(message.kind))),
  )

const dayLabel = (day: DateKey) => `${monthDayWithYear(day)}${chatWeekday(day)}`

/** A nudge is a line of its own, so it belongs to no group. */
const belongTogether = (one: TranscriptMessage | undefined, next: TranscriptMessage | undefined) =>
  Boolean(
    one &&
    next &&
    one.kind !== 'POKE' &&
    next.kind !== 'POKE' &&
    one.author?.userId === next.author?.userId &&
    isSoonAfter(one.createdAt, next.createdAt),
  )

/**
 * Joined on both sides is the middle, on neither side single: with `joinsBefore` false and
 * `joinsNext` true, a group begins.
 */
const positionOf = (joinsBefore: boolean, joinsNext: boolean): GroupPosition =>
  joinsBefore ? (joinsNext ? 'middle' : 'last') : joinsNext ? 'first' : 'single'

export function buildTranscriptItems<M extends TranscriptMessage>(
  messages: readonly M[],
): TranscriptItem<M>[] {
  // Empty at first, so the first message gets a date too. Just the previous day is remembered: if
  // the messages weren't in order of time, a day could return and its row id would occur twice.
  let lastDay = ''
  return messages.flatMap((message, at): TranscriptItem<M>[] => {
    const [before, next] = [messages[at - 1], messages[at + 1]]
    const day = toDateKey(message.createdAt)
    const isNewDay = day !== lastDay
    lastDay = day
    // Both neighbours are tested with the same function, so one message's link to the next is the
    // next one's link back. The day plays no part, so a group may continue below a date. A row
    // after a roomy message is roomy too, which gives a card room on both sides.
    const row: TranscriptItem<M> = {
      type: 'message',
      id: `message-${message.id}`,
      message,
      groupPosition: positionOf(belongTogether(before, message), belongTogether(message, next)),
      roomy: isRoomyMessage(message) || isRoomyMessage(before),
    }
    return isNewDay ? [{ type: 'date', id: `date-${day}`, label: dayLabel(day) }, row] : [row]
  })
}

/**
 * The marker goes above the first message whose id is at least `firstUnreadId`, so it finds its
 * place even if that very message isn't loaded. Unsent messages have ids below 0 and can't match a
 * positive id. Without a match, or with 0 or null, the given list itself is returned.
 */
export function insertUnreadMarker<M extends TranscriptMessage>(
  items: readonly TranscriptItem<M>[],
  firstUnreadId: number | null | undefined,
): readonly TranscriptItem<M>[] {
  const at = firstUnreadId
    ? items.findIndex((item) => item.type === 'message' && item.message.id >= firstUnreadId)
    : -1
  if (at < 0) return items
  return [...items.slice(0, at), { type: 'unread', id: 'unread', label: '以下为新消息' }, ...items.slice(at)]
}

// ---- New and changed messages ----

const idOrder = (id: number) => (id > 0 ? id : Number.MAX_SAFE_INTEGER + id)

/** An incoming copy replaces the loaded one; unsent messages come last. */
export const mergeMessagesById = <M extends { id: number }>(
  loaded: readonly M[],
  incoming: readonly M[],
): M[] =>
  [...new Map([...loaded, ...incoming].map((message) => [message.id, message])).values()].sort(
    (a, b) => idOrder(a.id) - idOrder(b.id),
  )

/** The runner's own message has the same key before and after the service has it. */
export const messageKey = ({ mine, clientRequestId, id }: DirectMessage) =>
  mine && clientRequestId ? `c:${clientRequestId}` : `i:${id}`

/** The service's copy of the runner's own message replaces the local one. */
export const mergeChatMessages = (
  current: readonly DirectMessage[],
  incoming: readonly DirectMessage[],
): DirectMessage[] =>
  [...new Map([...current, ...incoming].map((message) => [messageKey(message), message])).values()].sort(
    (a, b) =>
      Number(a.pending ?? false) - Number(b.pending ?? false) ||
      momentMillis(a.createdAt) - momentMillis(b.createdAt) ||
      a.id - b.id,
  )

// ---- In one line ----

export function referencePreviewText(reference: DiscussionReference | null | undefined): string {
  if (!reference) return ''
  // Compared with false, so a reference that doesn't say whether it is available is treated as
  // available.
  if (reference.available === false) return '关联内容已不可用'
  const { summary } = reference
  if (reference.kind === 'PLAN') return summary?.title || '团队训练计划'
  // The name of the sport comes first. Without an activity type, the title is tried as a sport,
  // then shown as it is, and the general word comes last.
  return (summary && sportLabel(summary.activityType || summary.title)) || summary?.title || '训练活动'
}

export function messagePreviewText(
  message:
    | {
        body?: string | null
        deletedAt?: string | null
        reference?: DiscussionReference | null
        attachments?: readonly Pick<ChatAttachment, 'fileName'>[] | null
      }
    | null
    | undefined,
): string {
  // No message gives an empty text, unlike a message without content, which falls through to the
  // general words. A body of spaces counts as empty, and of the attachments just the first can
  // lend its name.
  if (!message) return ''
  if (message.deletedAt) return '消息已删除'
  return (
    message.body?.trim() ||
    referencePreviewText(message.reference) ||
    message.attachments?.[0]?.fileName ||
    '图片或视频'
  )
}
