import type { ChatStreamPayloads } from '@/lib/api/coach-stream'
import type { ReadingEvent } from './reading-event'

/** An answer while it is being streamed, and the record of how it came about */

export interface StreamingToolCall {
  id: string
  name: string
  /** As JSON */
  arguments: string
  status: 'running' | 'complete'
  result?: string
  /** The latest progress lines of an analysis */
  progress?: readonly string[]
}

export interface ReasoningStep {
  step: number
  text: string
}

/** `at` counts milliseconds since the turn began. */
export type ProcessLogEntry = { at: number } & (
  | { kind: 'reading'; event: ReadingEvent }
  | { kind: 'heartbeat'; elapsedMs: number }
  | { kind: 'note'; title: string | null }
  | { kind: 'step'; step: number }
  | { kind: 'think'; step: number; lastAt: number }
  | { kind: 'answer' }
  | { kind: 'analysis'; text: string }
  | ({ kind: 'expert'; id: string } & Pick<ChatStreamPayloads['expert.delta'], 'label' | 'status'>)
  | { kind: 'tool.call'; id: string; name: string; arguments: string; step: number }
  | { kind: 'tool.result'; id: string; name: string; result: string }
)

/** Immutable: an event that changes something creates a new object, which shares the unchanged parts. */
export interface StreamingTurn {
  id: number
  /** The text so far */
  content: string
  /** Nothing more will be streamed. */
  isComplete: boolean
  toolCalls: readonly StreamingToolCall[]
  reasoningSteps: readonly ReasoningStep[]
  process: readonly ProcessLogEntry[]
  /** In ms since 1970 */
  startedAt: number
  /** Continues an answer that broke off */
  resumed?: true
  errorMessage?: string
  reasoningEffort?: Required<ChatStreamPayloads['reasoning.effort']>
  skillName?: string
  step?: number
}

export interface TurnProcessRecord {
  log: readonly ProcessLogEntry[]
  durationMs: number
  outcome: 'done' | 'failed' | 'stopped'
  /** Some text was received. */
  answered: boolean
  errorMessage: string | null
  resumed: boolean
}
