import { restartableTimer } from '@/lib/alarm'
import { API_BASE_URL } from '@/lib/host/api-base'
import type { ChatTurnRequest } from '@/lib/api/coach-stream'
import { readEvents, type StreamedEvent } from '@/lib/requests/events'
import { AuthExpiredError, RefusedError, toEnvelope } from '@/lib/requests/http'
import { RequestError } from '@/lib/requests/request-error'
import { isExpiredSessionStatus, sessionFetch } from '@/lib/requests/session-fetch'
import { readStored } from '@/lib/storage'
import { newClientId, nowMs } from '@/lib/telemetry/view-load'
import { emitAiHarnessEvent } from './harness'
import { measureCoachAnswer } from './stream-telemetry'

export interface ChatStreamEvent {
  event: string
  /** `rawData` parsed as JSON, or else the text itself */
  data: unknown
  rawData: string
}

const IDLE_MS = 90_000
/** For streams that send nothing but heartbeats */
const PROGRESS_MS = 210_000

/** Nothing arrived for too long, or only heartbeats; the service may still be working on the turn. */
export class ChatStreamIdleError extends Error {
  override name = 'ChatStreamIdleError'
  constructor(silentMs = 0) {
    super(`chat-stream-idle-${silentMs}ms`)
  }
}

/**
 * The id by which the service can find the answers to this browser, if the recorder on the coach's page has stored one
 */
export function harnessTraceId(): string | null {
  const trace = readStored('klvr.ai.harness.traceId')?.trim() ?? ''
  return /^[\w.:-]{1,96}$/.test(trace) ? trace : null
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The error if the service refused instead of sending a stream; a refusal can come with any status. */
async function refusalOf(response: Response): Promise<Error | null> {
  const isJson = response.headers.get('Content-Type')?.includes('json')
  if (response.ok && !isJson) return null
  const body = parsed(await response.text())
  if (isExpiredSessionStatus(response.status, body)) return new AuthExpiredError()
  if (!response.ok)
    return new RequestError('refused', `http-${response.status}`, { status: response.status, body })
  const { code, msg, message } = toEnvelope(body)
  return code === 200 ? null : new RefusedError(msg || message || 'request-failed')
}

/**
 * Reads what follows the answer: the service may still be working on the turn, and closing the stream could stop it.
 */
async function readToEnd(events: AsyncGenerator<StreamedEvent, void, undefined>, close: () => void) {
  try {
    while (!(await events.next()).done);
  } catch {
    // The answer is complete already.
  } finally {
    close()
  }
}

/**
 * Sends one turn and yields the events of its answer. Unless the turn fails, the last event is `done`; its data is
 * empty if the service hasn't marked the end. The time that the caller takes to process `done` is measured, too.
 */
export async function* chatStream(
  conversationId: number | string,
  body: ChatTurnRequest,
  { signal }: { signal?: AbortSignal } = {},
): AsyncGenerator<ChatStreamEvent, void, undefined> {
  const trace = harnessTraceId() ?? newClientId()
  const measured = measureCoachAnswer(conversationId, trace)
  const record = (event: string, more: object = {}) =>
    emitAiHarnessEvent(event, { traceId: trace, conversationId, ...more })

  const request = new AbortController()
  const cancel = () => request.abort(signal?.reason)
  let silentMs = 0
  const giveUp = (ms: number) => {
    silentMs = ms
    request.abort()
  }
  const idle = restartableTimer(IDLE_MS, giveUp)
  const progress = restartableTimer(PROGRESS_MS, giveUp)
  function close() {
    idle.stop()
    progress.stop()
    signal?.removeEventListener('abort', cancel)
  }

  let events: ReturnType<typeof readEvents> | undefined
  let endedAt: number | undefined
  let isSettled = false
  try {
    if (signal?.aborted) throw new DOMException('Aborted before it was sent', 'AbortError')
    signal?.addEventListener('abort', cancel)
    record('chat-stream.request.started', { messageCount: 1 })
    const response = await sessionFetch(
      `${API_BASE_URL}/langchain/conversations/${conversationId}/chat-stream`,
      {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          Accept: 'text/event-stream',
          'X-KLVR-AI-Trace-Id': trace,
          ...measured.headers,
        },
        body: JSON.stringify(body),
        signal: request.signal,
      },
    )
    measured.answered(response)
    record('chat-stream.response.started', { status: response.status, ok: response.ok })
    const refusal = await refusalOf(response)
    if (refusal) throw refusal

    events = readEvents(response, { onBytes: idle.restart })
    let hasDoneEvent = false
    while (!hasDoneEvent) {
      const { value, done } = await events.next()
      if (done) break
      const { data: rawData } = value
      const event = value.event === 'message' ? 'message.delta' : value.event
      if (event !== 'heartbeat') progress.restart()
      measured.received(event, rawData)
      record('sse.event', { event, rawData, rawDataChars: rawData.length })
      hasDoneEvent = event === 'done' || rawData === '[DONE]'
      if (!hasDoneEvent) yield { event, data: parsed(rawData), rawData }
    }
    measured.ended(hasDoneEvent)
    if (!hasDoneEvent) record('chat-stream.completed')
    progress.stop()
    void readToEnd(events, close)
    endedAt = nowMs()
    const doneData = hasDoneEvent ? '[DONE]' : ''
    yield { event: 'done', data: doneData, rawData: doneData }
    isSettled = true
  } catch (failure) {
    const isAborted = signal?.aborted === true
    record('chat-stream.failed', { error: failure instanceof Error ? failure.message : String(failure) })
    measured.failed(isAborted ? 'aborted' : silentMs ? 'idle_timeout' : 'stream_failed')
    if (silentMs && !isAborted) throw new ChatStreamIdleError(silentMs)
    throw failure instanceof TypeError ? new RequestError('network') : failure
  } finally {
    if (endedAt !== undefined) measured.settled(isSettled ? 'success' : 'error', nowMs() - endedAt)
    else {
      close()
      void events?.return()
    }
  }
}
