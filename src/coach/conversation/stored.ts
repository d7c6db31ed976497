import type { ChatMessage } from '@/lib/api/coach'
import { isRecord, recordsIn } from '@/lib/checks'
import { normalizeServerMessage } from './records'
import type { StreamingTurn } from './turn'

/**
 * A turn as the service keeps it: at its end it tells ids, times and sources, and what was heard is put in, so that
 * nothing has to be read again. Undefined where a part wasn't heard.
 */
export function storedMessages(turn: StreamingTurn, told: unknown): ChatMessage[] | undefined {
  const results = new Map(turn.toolCalls.map(({ id, result }) => [id, result]))
  const records = recordsIn(isRecord(told) ? told.messages : null)
  const messages = records.map((record) => {
    const message = normalizeServerMessage(record)
    if (record.content !== undefined) return message
    const content = message.toolCallId ? results.get(message.toolCallId) : turn.content.trim()
    return content === undefined ? null : { ...message, content }
  })
  return messages.length && messages.every((message) => message !== null) ? messages : undefined
}
