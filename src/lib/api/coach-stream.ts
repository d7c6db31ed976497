import type { ChatAttachment, FormAnswer, MessageRecord, SourceScope } from './coach'

/** One turn of a conversation with the coach: what is sent, and the events of the streamed answer. */

export type AnswerDepth = 'brief' | 'standard' | 'deep' | 'maximum'
export type ReasoningEffort = 'none' | 'low' | 'high' | 'max'

/** What the question is about: a passage cited in an earlier reply, or a library book's chapter (null: its guide) */
export type QuotedSource =
  | { messageId: string; cite: string; purpose?: 'relate' }
  | { libraryTitle: string; libraryChapter: number | null }

export interface ChatTurnRequest {
  id: number | string
  title: string
  /** If it is sent again with the same id, it isn't answered a second time, unless `retry` is set. */
  message: MessageRecord
  model?: string
  attachmentIds?: ChatAttachment['id'][]
  skill?: string
  depth?: AnswerDepth
  reasoningEffort?: ReasoningEffort
  quotedSource?: QuotedSource
  formAnswer?: Pick<FormAnswer, 'cardId' | 'answers'>
  routingMode?: string
  /** The kind of chart from which the question was asked, such as capability_curve */
  originVisualKind?: string
  retry?: true
  sourceScope?: SourceScope
  focusSourceId?: number
}

/** The data of each event, as JSON. Any event may also carry plain text, which counts as its `content`. */
export interface ChatStreamPayloads {
  /** Events without a name mean the same. */
  'message.delta': { content: string }
  'reasoning.delta': { content: string }
  'reasoning.effort': { requestedEffort: ReasoningEffort; effectiveEffort: ReasoningEffort; reason?: string }
  heartbeat: { elapsedMs: number }
  'skill.matched': { name: string }
  'step.start': { step: number }
  /** Arguments and result are JSON texts. */
  'tool.call': { id: string; name: string; arguments: string }
  'tool.result': { id: string; name: string; result: string }
  /** A line about the progress of the running tool */
  'analysis.progress': { content: string }
  'expert.delta': { name: string; label: string; status: 'running' | 'ok' | 'failed' }
  'coach-note.draft': { title?: string }
  'source.read': {
    sourceId?: number | string | null
    sourceKind?: string | null
    bookKey?: string | null
    title?: string | null
    chapterIndex?: number | null
    chapterTitle?: string | null
    chars?: number | null
    summary?: string | null
    status: 'read' | 'scoped' | 'skipped'
    reason?: string | null
  }
  'retrieval.start': { bookCount: number }
  'retrieval.result': {
    hits: number
    books: { title: string; bookKey?: string | null; hits: number }[]
    abstainedBooks?: string[]
  }
  /** Doesn't end the stream */
  error: { message: string }
  /** The turn as the service has stored it, without the text and the results that were streamed */
  'turn.stored': { messages: MessageRecord[] }
  /** The end of the answer. An event with any name and the data [DONE] means the same. */
  done: unknown
}
