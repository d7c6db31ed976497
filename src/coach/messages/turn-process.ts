import type { ChatMessage } from '@/lib/api/coach'
import type { ProcessLogEntry, StreamingTurn, TurnProcessRecord } from '../conversation/turn'
import type { Outcome } from '../process/shown-steps'
import { completedCallsInMessages, completedCallsOf } from '../process/tool-result'
import type { Turn } from './turns'

/** What `ProcessReceipt` shows above an answer, while it is streamed and afterwards */

export const processOfStreaming = (growing: StreamingTurn) => ({
  log: growing.process,
  answers: completedCallsOf(growing.toolCalls),
  thoughts: growing.reasoningSteps,
  startedAt: growing.startedAt,
  isTimed: !growing.resumed,
  isAnswered: Boolean(growing.content.trim() || growing.isComplete || growing.errorMessage),
})

/** The steps of an answer without a log, taken from its messages. They have no times. */
function processLogFromMessages(messages: readonly ChatMessage[]): ProcessLogEntry[] {
  let step = -1
  return messages.flatMap((message): ProcessLogEntry[] => {
    if (message.role === 'tool' && message.toolCallId) {
      const { toolCallId: id, toolName, content } = message
      return [{ kind: 'tool.result', at: 0, id, name: toolName ?? '', result: content }]
    }
    if (message.role !== 'assistant' || !message.toolCalls?.length) return []
    step += 1
    return message.toolCalls.map((call) => ({ kind: 'tool.call', at: 0, ...call, step }))
  })
}

function outcomeOf({ replies }: Turn): Outcome {
  if (replies.some(({ stopped }) => stopped)) return 'stopped'
  return replies.some(({ localOnly }) => localOnly) ? 'failed' : 'done'
}

/** If nothing was received or recorded, the messages tell what the coach did, but not how long it took. */
export function processOfTurn(
  turn: Turn,
  record: TurnProcessRecord | null,
  heard: StreamingTurn | null = null,
) {
  const outcome = outcomeOf(turn)
  const isTimed = heard ? !heard.resumed : record !== null && !record.resumed
  return {
    log: heard?.process ?? record?.log ?? processLogFromMessages(turn.work),
    answers: completedCallsInMessages(turn.work),
    thoughts: heard?.reasoningSteps,
    durationMs: record?.durationMs ?? null,
    isTimed,
    outcome,
    isAnswered: outcome !== 'failed' && turn.replies.some(({ content }) => content.trim()),
  }
}
