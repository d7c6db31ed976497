import type { ChatMessage } from '@/lib/api/coach'
import { withUnsent } from '@/talk/log/loaded-messages'
import { isUserMessage } from './records'

/** What this page knows of a question beyond the service: it was asked here, and perhaps something was said. */
export interface Exchange {
  question: ChatMessage & { id: string }
  /** What followed an earlier try, which the new one takes the place of */
  former: readonly string[]
  /** What was said, where the service may not have it */
  reply: ChatMessage | null
}

/** Where the question stands, and where the next one does */
function turnOf(messages: readonly ChatMessage[], { question }: Exchange) {
  const start = messages.findIndex(({ id }) => id === question.id)
  if (start < 0) return null
  const length = messages.slice(start + 1).findIndex(isUserMessage)
  return { start, end: length < 0 ? messages.length : start + 1 + length }
}

/**
 * How much of the answer the service holds. One that ends with the coach's words is whole; where it ends with a card, only
 * the stream tells that this was all.
 */
export function storedAnswer(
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
 * The conversation as the runner sees it: what the service holds, and in its place whatever only this page knows. The
 * answer that is being given (`open`) stands apart, so nothing is shown in its place.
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
    const said = reply ? [reply] : []
    const turn = turnOf(messages, exchange)
    if (!turn) messages = [...withUnsent(messages, [question]), ...said]
    else if (exchange === open || (reply && storedAnswer(messages, exchange) !== 'whole'))
      messages = [...messages.slice(0, turn.start + 1), ...said, ...messages.slice(turn.end)]
  }
  return messages
}
