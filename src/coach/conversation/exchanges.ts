import type { ChatMessage } from '@/lib/api/coach'
import { withUnsentMessages } from '@/talk/log/loaded-messages'
import { isUserMessage } from './records'

/** A question that was asked on this page, with what the service may not have stored of its answer */
export interface Exchange {
  question: ChatMessage & { id: string }
  /** The ids of the messages that answered an earlier attempt; the new answer replaces them. */
  former: readonly string[]
  /** What this page shows as the answer, unless the service has stored a whole one */
  reply: ChatMessage | null
}

/** From the question to the next one (`end` is exclusive); null if the question isn't stored */
function turnOf(messages: readonly ChatMessage[], { question }: Exchange) {
  const start = messages.findIndex(({ id }) => id === question.id)
  if (start < 0) return null
  const length = messages.slice(start + 1).findIndex(isUserMessage)
  return { start, end: length < 0 ? messages.length : start + 1 + length }
}

/** Whether something was asked after the question with `id`. `shown` are the messages that this page knew before. */
export function isFollowed(
  stored: readonly ChatMessage[],
  id: string,
  shown: readonly ChatMessage[],
): boolean {
  const index = stored.findIndex((message) => message.id === id)
  const known = new Set(shown.map((message) => message.id))
  const later = index < 0 ? stored.filter((message) => !known.has(message.id)) : stored.slice(index + 1)
  return later.some(isUserMessage)
}

/**
 * How much of the answer the service has stored. An answer is whole if it ends with the coach's words or was stopped.
 * After a card, words may still follow: only the stream says whether that was all.
 */
export function storedAnswerState(
  messages: readonly ChatMessage[],
  exchange: Exchange,
): 'none' | 'begun' | 'whole' {
  const turn = turnOf(messages, exchange)
  const answer = turn
    ? messages.slice(turn.start + 1, turn.end).filter(({ id }) => !exchange.former.includes(id ?? ''))
    : []
  const last = answer.at(-1)
  if (!last) return 'none'
  const isLastWord = last.stopped || (last.content.trim() !== '' && !last.toolCalls?.length)
  return last.role === 'assistant' && isLastWord ? 'whole' : 'begun'
}

/**
 * The conversation as the runner sees it: the stored messages, with what only this page knows inserted where it
 * belongs. Of `open`, only the question is included, because its answer is shown separately while it streams.
 */
export function joinMessages(
  stored: readonly ChatMessage[],
  exchanges: readonly Exchange[],
  open?: Exchange,
): readonly ChatMessage[] {
  let messages = stored
  for (const exchange of exchanges) {
    const { question } = exchange
    const reply = exchange === open ? null : exchange.reply
    const replies = reply ? [reply] : []
    const turn = turnOf(messages, exchange)
    if (!turn) messages = [...withUnsentMessages(messages, [question]), ...replies]
    else if (exchange === open || (reply && storedAnswerState(messages, exchange) !== 'whole'))
      messages = [...messages.slice(0, turn.start + 1), ...replies, ...messages.slice(turn.end)]
  }
  return messages
}
