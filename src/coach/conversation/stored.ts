import type { ChatMessage } from '@/lib/api/coach'
import { isRecord, recordsIn } from '@/lib/checks'
import { normalizeServerMessage } from './records'
import type { StreamingTurn } from './turn'

/**
 * The stored messages of a turn. The `turn.stored` event leaves out texts that were streamed; they are filled in here,
 * so that the conversation needn't be read again. Undefined if a tool's result wasn't received, or if the event has no
 * messages.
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
