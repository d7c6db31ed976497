import type { ChatMessage } from '@/lib/api/coach'
import { isRecord, parseJson } from '@/lib/checks'
import type { StreamingToolCall } from '../conversation/turn'

/** The parsed result of a tool. A damaged one counts as empty. */
export interface ToolResult {
  value: unknown
  /** Empty if the result is no record */
  record: Record<string, unknown>
  hasFailed: boolean
}

export function readToolResult(text: string): ToolResult {
  const value = parseJson(text)
  const record = isRecord(value) ? value : {}
  return { value, record, hasFailed: Boolean(record.error) }
}

const results = new WeakMap<object, ToolResult>()

/** The result in a tool's message, or of a completed call; parsed only once, because it may be large */
export function toolResultOf(
  answer: Pick<ChatMessage, 'role' | 'content'> | Pick<StreamingToolCall, 'result'>,
): ToolResult {
  let result = results.get(answer)
  if (!result) {
    result = readToolResult(('role' in answer ? answer.content : answer.result) ?? '')
    results.set(answer, result)
  }
  return result
}

/** A tool call with its result */
export interface CompletedToolCall {
  callId: string
  tool: string
  /** JSON */
  arguments: string
  result: ToolResult
}

const answersOf = new WeakMap<readonly StreamingToolCall[], CompletedToolCall[]>()

/** Returns the same list for the same calls, so that views that use it aren't updated with each piece of text. */
export function completedCallsOf(calls: readonly StreamingToolCall[]): CompletedToolCall[] {
  let answers = answersOf.get(calls)
  if (!answers) {
    answers = calls
      .filter(({ status }) => status === 'complete')
      .map((call) => ({
        callId: call.id,
        tool: call.name,
        arguments: call.arguments,
        result: toolResultOf(call),
      }))
    answersOf.set(calls, answers)
  }
  return answers
}

export function completedCallsInMessages(messages: readonly ChatMessage[]): CompletedToolCall[] {
  const calls = new Map(messages.flatMap(({ toolCalls }) => toolCalls ?? []).map((call) => [call.id, call]))
  return messages.flatMap((message) => {
    const { role, toolCallId, toolName } = message
    if (role !== 'tool' || !toolCallId) return []
    const call = calls.get(toolCallId)
    return {
      callId: toolCallId,
      tool: toolName ?? call?.name ?? '',
      arguments: call?.arguments ?? '',
      result: toolResultOf(message),
    }
  })
}
