import { isRecord } from '@/lib/checks'

/** The events of the coach's answers while his page is open, for the people who improve him */

export interface HarnessEventRecord {
  schemaVersion: 'klvr.ai-harness.frontend-event.v1'
  traceId: string
  eventType: string
  recordedAt: string
  payload: unknown
}

export interface PromptSummary {
  /** The length of the question; its text isn't part of the summary. */
  promptChars: number
  submittedAt: string
}

const MAX_HARNESS_EVENTS = 2000
/** The id is used in a header and as the name of a folder. */
const TRACE_ID = /^(?=.*[^.])[\w.:-]+$/
const LONGEST_ID = 96

/** Empty if it can't be an id */
export function normalizeTraceId(value: unknown): string {
  const id = String(value ?? '')
    .trim()
    .slice(0, LONGEST_ID)
  return TRACE_ID.test(id) ? id : ''
}

/** manual-20270303010500 */
export const manualTraceId = (now = new Date()) =>
  `manual-${now
    .toISOString()
    .replaceAll(/[-:.TZ]/g, '')
    .slice(0, 14)}`

const EVENT = 'klvr-ai-harness'
const routeNow = () => location.pathname + location.search

/** Records until it is stopped, and keeps only the latest events. */
export function startRecord(traceId: string) {
  const startedAt = new Date().toISOString()
  const events: HarnessEventRecord[] = []
  const promptSummaries: PromptSummary[] = []

  function capture(event: Event) {
    const detail = isRecord((event as CustomEvent).detail) ? (event as CustomEvent).detail : {}
    events.push({
      schemaVersion: 'klvr.ai-harness.frontend-event.v1',
      traceId,
      eventType: detail.eventType || 'browser.harness.event',
      recordedAt: detail.recordedAt || new Date().toISOString(),
      payload: detail.payload ?? detail,
    })
    if (events.length > MAX_HARNESS_EVENTS) events.shift()
  }
  const emit = (eventType: string, payload: object) =>
    window.dispatchEvent(
      new CustomEvent(EVENT, { detail: { eventType, recordedAt: new Date().toISOString(), payload } }),
    )

  window.addEventListener(EVENT, capture)
  emit('manual_recorder.started', { route: routeNow() })
  return {
    traceId,
    startedAt,
    events: events as readonly HarnessEventRecord[],
    promptSummaries: promptSummaries as readonly PromptSummary[],
    recordPrompt(text: string) {
      const summary = { promptChars: text.length, submittedAt: new Date().toISOString() }
      promptSummaries.push(summary)
      emit('real_frontend_prompt_submitted', summary)
    },
    stop: () => window.removeEventListener(EVENT, capture),
  }
}
export type HarnessRecord = ReturnType<typeof startRecord>

export const scenarioOf = ({ traceId, promptSummaries, startedAt }: HarnessRecord) => ({
  name: 'manual-frontend-recorder',
  captureMode: 'manual-frontend-recorder',
  traceId,
  route: routeNow(),
  promptSource: 'manual-frontend-recorder',
  promptCount: promptSummaries.length,
  promptSummaries,
  startedAt,
  endedAt: new Date().toISOString(),
})

export const toJsonLines = (records: readonly object[]) =>
  records.map((record) => `${JSON.stringify(record)}\n`).join('')
