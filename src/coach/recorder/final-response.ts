/*
 * Captures the coach's answer in two ways, from the recorded stream and from the text on the page,
 * and renders both as a Markdown report. captureFinalResponse builds the record,
 * renderFinalResponseMarkdown turns it into text, and appendFeedbackSection adds the ratings to
 * that text. Missing parts become empty strings or null in the record, and the report puts a note
 * in place of an empty text.
 */
import type { MessageFeedback } from '@/lib/api/coach'
import { isRecord } from '@/lib/checks'
import type { HarnessEventRecord } from './record'

/** The coach's answer as received and as shown, in a record and a report. Other tools depend on their format. */

export interface FinalResponseCapture {
  schemaVersion: 'klvr.ai-harness.final-response.v1'
  traceId: string
  scenarioName: string
  capturedAt: string
  artifacts: { markdown: string; screenshots: readonly string[] }
  assistantSseText: string
  /**
   * Counts UTF-16 units, as length does, so an emoji counts as two or more.
   */
  assistantSseTextChars: number
  chatWindowText: string
  chatWindowTextChars: number
  lastAssistantText: string
  lastAssistantTextChars: number
  /**
   * The analysis loaded last, or null if none was recorded.
   */
  trainingAnalysisResult: unknown
  /**
   * Null if the chat window isn't on the page.
   */
  scrollMetrics: Record<'scrollTop' | 'scrollHeight' | 'clientHeight', number> | null
  feedbackSummary: readonly object[] | null
}

/**
 * Accepts the forms a delta can take: {"content":"你"} gives 你, the JSON string "好" gives 好, and a
 * bare ! isn't JSON and is kept as it is. A content of null gives an empty string, while other
 * JSON is written out again.
 */
function sseDeltaText(data: string): string {
  if (!data || data === '[DONE]') return data
  try {
    const value: unknown = JSON.parse(data)
    if (isRecord(value) && 'content' in value) return String(value.content ?? '')
    return typeof value === 'string' ? value : JSON.stringify(value)
  } catch {
    return data
  }
}

/**
 * Payloads that aren't records are dropped, so callers can take fields from the result without
 * checking it.
 */
const payloadsOf = (events: readonly HarnessEventRecord[], type: string): Record<string, unknown>[] =>
  events.flatMap(({ eventType, payload }) => (eventType === type && isRecord(payload) ? [payload] : []))

const textIn = (element: HTMLElement | null | undefined) => element?.innerText.trim() ?? ''

/**
 * Reads the document at the moment of the call, so the conversation must still be drawn; the
 * events alone only give the streamed text.
 */
export function captureFinalResponse(
  traceId: string,
  events: readonly HarnessEventRecord[],
  screenshots: readonly string[],
  feedback: readonly MessageFeedback[],
): FinalResponseCapture {
  const pane = document.querySelector<HTMLElement>('#chat-window')
  const answers = pane?.querySelectorAll<HTMLElement>('section[data-message-id]')
  // Joins the deltas of all answers in the order they were recorded, without a separator.
  // Reasoning and other stream events are left out. As the record keeps only its latest events,
  // the beginning may be gone after a long session.
  const assistantSseText = payloadsOf(events, 'sse.event')
    .filter(({ event }) => event === 'message.delta')
    .map(({ rawData }) => sseDeltaText(String(rawData ?? '')))
    .join('')
  const chatWindowText = textIn(pane)
  // With no answers the index is -1, which finds nothing, and textIn makes that an empty string.
  const lastAssistantText = textIn(answers?.[answers.length - 1])
  const analyses = payloadsOf(events, 'training_analysis_result_loaded')
    .map(({ analysisResultJson }) => analysisResultJson)
    .filter(Boolean)
  return {
    schemaVersion: 'klvr.ai-harness.final-response.v1',
    traceId,
    scenarioName: 'manual-frontend-recorder',
    capturedAt: new Date().toISOString(),
    artifacts: { markdown: 'final-response.md', screenshots },
    assistantSseText,
    assistantSseTextChars: assistantSseText.length,
    chatWindowText,
    chatWindowTextChars: chatWindowText.length,
    lastAssistantText,
    lastAssistantTextChars: lastAssistantText.length,
    trainingAnalysisResult: analyses.at(-1) ?? null,
    scrollMetrics: pane && {
      scrollTop: pane.scrollTop,
      scrollHeight: pane.scrollHeight,
      clientHeight: pane.clientHeight,
    },
    feedbackSummary: feedback.length ? feedback.map(feedbackSummary) : null,
  }
}

/**
 * Empty strings become null too, so a reader of the JSON has only one form of absence to handle.
 * Being a const, it exists only once the module has loaded, which is early enough for
 * captureFinalResponse.
 */
const feedbackSummary = ({ messageId, rating, comment, metadata, updatedAt }: MessageFeedback) => ({
  messageId,
  rating,
  comment: comment || null,
  target: metadata?.target || null,
  jobId: metadata?.jobId || null,
  generatedPlanId: metadata?.generatedPlanId || null,
  updatedAt: updatedAt || null,
})

// ---- The report ----

export const renderFinalResponseMarkdown = (final: FinalResponseCapture) =>
  [
    '# Final Response Capture',
    '',
    `- Trace: ${final.traceId}`,
    `- Scenario: ${final.scenarioName}`,
    `- Captured at: ${final.capturedAt}`,
    `- Assistant SSE chars: ${final.assistantSseTextChars}`,
    `- Chat window chars: ${final.chatWindowTextChars}`,
    `- Feedback screenshots: ${final.artifacts.screenshots.length}`,
    final.artifacts.screenshots.length ? '' : '_No feedback screenshots captured in this run._',
    ...section('Assistant SSE Text', final.assistantSseText || '_No assistant SSE text captured._'),
    ...section(
      'Last Assistant / Result Block',
      final.lastAssistantText || '_No assistant/result block text captured._',
    ),
    ...section('Full Chat Window Text', final.chatWindowText || '_No chat window text captured._'),
    '',
  ].join('\n')

/**
 * The leading empty string sets a blank line before the heading.
 */
const section = (title: string, text: string) => ['', `## ${title}`, '', text]

/**
 * Returns the report unchanged if there are no ratings. Otherwise they are numbered from 1, and
 * details without a value get no line.
 */
export function appendFeedbackSection(report: string, feedback: readonly MessageFeedback[]): string {
  if (!feedback.length) return report
  const records = feedback.flatMap(({ messageId, rating, comment, metadata, updatedAt }, index) => [
    `### ${index + 1}. ${metadata?.target === 'generated-plan-draft' ? 'Plan draft' : 'AI message'}`,
    `- Message ID: ${messageId}`,
    `- Rating: ${rating}`,
    `- Comment: ${comment || '_No comment._'}`,
    ...Object.entries({
      Target: metadata?.target,
      'Job ID': metadata?.jobId,
      'Generated plan ID': metadata?.generatedPlanId,
      'Updated at': updatedAt,
    }).flatMap(([name, value]) => (value ? `- ${name}: ${value}` : [])),
  ])
  // The report ends with a line break, which is trimmed so that exactly one stands before the
  // heading.
  return [report.trimEnd(), '## Feedback', ...records].join('\n')
}
