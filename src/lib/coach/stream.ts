import { alarm } from '@/lib/alarm'
import { API_BASE_URL } from '@/lib/host/api-base'
import type { ChatTurnRequest } from '@/lib/api/coach-stream'
import { RefusedError, toEnvelope } from '@/lib/requests/envelope'
import { readEvents, type StreamedEvent } from '@/lib/requests/events'
import { AuthExpiredError } from '@/lib/requests/http'
import { RequestError } from '@/lib/requests/request-error'
import { isExpiredSessionStatus, sessionFetch } from '@/lib/requests/session-fetch'
import { readStored } from '@/lib/storage'
import { newClientId, nowMs } from '@/lib/telemetry/view-load'
import { emitAiHarnessEvent } from './harness'
import { measureStream } from './stream-telemetry'

export interface ChatStreamEvent {
  event: string
  /** What `rawData` says as JSON, or that text itself */
  data: unknown
  rawData: string
}

const IDLE_MS = 90_000
/** Heartbeats are no progress. */
const PROGRESS_MS = 210_000

/** Nothing came for too long, or nothing more; the turn may still be going on at the service. */
export class ChatStreamIdleError extends Error {
  override name = 'ChatStreamIdleError'
  constructor(silentMs = 0) {
    super(`chat-stream-idle-${silentMs}ms`)
  }
}

/** While the coach page records how answers come about, all of them carry its id. */
export function recordedTrace(): string | null {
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

/** A refusal, which may come with any status, in place of a stream */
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

/** As long as the service holds the line, it may still be at work for the turn. */
async function hearOut(events: AsyncGenerator<StreamedEvent, void, undefined>, close: () => void) {
  try {
    while (!(await events.next()).done);
  } catch {
    // The turn has ended already.
  } finally {
    close()
  }
}

/**
 * Sends one turn and gives the events of its answer. The last one is always `done`, without data where the service never
 * said it; what the caller does with it counts as work of the turn.
 */
export async function* chatStream(
  conversationId: number | string,
  body: ChatTurnRequest,
  { signal }: { signal?: AbortSignal } = {},
): AsyncGenerator<ChatStreamEvent, void, undefined> {
  const trace = recordedTrace() ?? newClientId()
  const measured = measureStream(conversationId, trace)
  const tell = (event: string, more: object = {}) =>
    emitAiHarnessEvent(event, { traceId: trace, conversationId, ...more })

  const request = new AbortController()
  const cancel = () => request.abort(signal?.reason)
  let silentMs = 0
  const giveUp = (ms: number) => {
    silentMs = ms
    request.abort()
  }
  const idle = alarm(IDLE_MS, giveUp)
  const progress = alarm(PROGRESS_MS, giveUp)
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
    tell('chat-stream.request.started', { messageCount: 1 })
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
    tell('chat-stream.response.started', { status: response.status, ok: response.ok })
    const refusal = await refusalOf(response)
    if (refusal) throw refusal

    events = readEvents(response, { onBytes: idle.restart })
    let isToldSo = false
    while (!isToldSo) {
      const { value, done } = await events.next()
      if (done) break
      const { data: rawData } = value
      const event = value.event === 'message' ? 'message.delta' : value.event
      if (event !== 'heartbeat') progress.restart()
      measured.heard(event, rawData)
      tell('sse.event', { event, rawData, rawDataChars: rawData.length })
      isToldSo = event === 'done' || rawData === '[DONE]'
      if (!isToldSo) yield { event, data: parsed(rawData), rawData }
    }
    measured.ended(isToldSo)
    if (!isToldSo) tell('chat-stream.completed')
    progress.stop()
    void hearOut(events, close)
    endedAt = nowMs()
    const word = isToldSo ? '[DONE]' : ''
    yield { event: 'done', data: word, rawData: word }
    isSettled = true
  } catch (failure) {
    const isAborted = signal?.aborted === true
    tell('chat-stream.failed', { error: failure instanceof Error ? failure.message : String(failure) })
    measured.broke(isAborted ? 'aborted' : silentMs ? 'idle_timeout' : 'stream_failed')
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
