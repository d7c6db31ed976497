/*
 * Describes the recorded turns of coach conversations and requests them from the service. `list`
 * returns a page of entries, which are either conversations with their turns or single turns. A
 * turn's `traceId` then leads through `get` to its events and its token and time figures.
 * `capability` asks separately whether access is allowed; the other two calls don't check that
 * first.
 */
import { backgroundOptions, get } from '../requests/requests'
import { readRecord } from './forms'

/** How the coach arrived at his answers; only the service's operators may read it. */

export type TraceStatus = 'RUNNING' | 'COMPLETED' | 'FAILED' | 'CANCELLED'

/** One turn of a conversation */
export interface TraceSummary {
  traceId: string
  conversationId: number
  startedAt?: string | null
  status: TraceStatus
  requestMessage?: string | null
  skillName?: string | null
  /** Within its conversation, from 1 */
  roundNumber?: number
}

/**
 * Shared by conversations and by turns that are listed on their own. A turn inside a conversation
 * has no owner fields, so the owner must be read from the conversation.
 */
interface TraceOwner {
  ownerUserId?: number | null
  ownerNameSnapshot?: string | null
  ownerEmailSnapshot?: string | null
}

export interface TraceConversation extends TraceOwner {
  conversationId: number
  title: string
  firstTraceAt?: string | null
  lastTraceAt?: string | null
  traceCount: number
  completedCount: number
  runningCount: number
  failedCount: number
  cancelledCount: number
  totalTokens: number | null
  totalDurationMs: number | null
  statisticsComplete: boolean
  traces: readonly TraceSummary[]
}

export interface TraceEvent {
  sequence: number
  eventType: string
  toolName?: string | null
  content?: string | null
  occurredAt?: string | null
  payloadJson?: Record<string, unknown> | null
  feedback?: { rating: string; comment?: string | null } | null
}

/**
 * The figures may be null, which must not be shown as zero. The detail has no owner, status or
 * request message of its own; those come from the list entry.
 */
export interface TraceDetail {
  traceId: string
  conversationId: number
  events: readonly TraceEvent[]
  totalPromptTokens: number | null
  totalCompletionTokens: number | null
  totalTokens: number | null
  totalCachedTokens: number | null
  auxiliaryModelCallCount: number | null
  auxiliaryTotalTokens: number | null
  auxiliaryLatencyMs: number | null
  durationMs: number | null
  timeToFirstOutputMs: number | null
  finalProviderOutput?: unknown
}

/** Some services send single turns instead of conversations. */
export type TraceEntry = TraceConversation | (TraceSummary & TraceOwner)

export const aiTraceReviewApi = {
  capability: () => get<{ allowed?: boolean }>('/internal/ai-traces/capability', backgroundOptions),
  list: (query: { traceId?: string; status?: string; page: number; size: number }) =>
    readRecord<{ items?: (TraceEntry | null)[] | null }>(get('/internal/ai-traces', { params: query }), {
      'items?': [{ traces: [] }],
    }),
  // The id is encoded so that a slash or question mark in it stays part of this one path segment.
  get: (traceId: string) =>
    readRecord<TraceDetail>(get(`/internal/ai-traces/${encodeURIComponent(traceId)}`), { events: [] }),
}
