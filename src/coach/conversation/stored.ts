import type { ChatMessage } from '@/lib/api/coach'
import { isRecord, recordsIn } from '@/lib/checks'
import { normalizeServerMessage } from './records'
import type { StreamingTurn } from './turn'

/**
 * The stored messages of a turn. The event at its end has their ids, times and sources, but not every text; the missing
 * ones are those that were streamed, so that nothing has to be read again. Undefined if one of them wasn't received, or
 * if the event has no messages.
 */
export function storedMessages(turn: StreamingTurn, data: unknown): ChatMessage[] | undefined {
  const results = new Map(turn.toolCalls.map(({ id, result }) => [id, result]))
  const records = recordsIn(isRecord(data) ? data.messages : null)
  const messages = records.map((record) => {
    const message = normalizeServerMessage(record)
    if (record.content !== undefined) return message
    const content = message.toolCallId ? results.get(message.toolCallId) : turn.content.trim()
    return content === undefined ? null : { ...message, content }
  })
  return messages.length && messages.every((message) => message !== null) ? messages : undefined
}
