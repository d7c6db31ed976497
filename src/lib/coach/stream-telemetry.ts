/*
 * Times one answer of the coach from the call of `measureCoachAnswer` and sends telemetry at its
 * milestones. The returned functions share the flags and ids in the closure, so each question
 * needs its own call. `answered` should run before `received`, because the ids from the response
 * headers appear only in events sent after it.
 */
import { emitSampledTelemetry, trackEvent } from '@/lib/telemetry'
import { currentViewLoad, newClientId, nowMs } from '@/lib/telemetry/view-load'

const ID = /^[\w.:-]{1,96}$/
const RELEASE = /^[\w.:+-]{1,40}$/
/**
 * Null, empty, overlong or oddly formed text becomes undefined, so such header values don't get
 * into the telemetry.
 */
const matching = (text: string | null, form: RegExp) => (text && form.test(text) ? text : undefined)

/** Measures how long the coach takes to answer one question, and reports how the answer ended. */
export function measureCoachAnswer(conversationId: number | string, traceId: string) {
  const startedAt = nowMs()
  // Read once at the start, so later events keep this view even if the runner moves on before the
  // answer ends.
  const { viewLoadId, view, entryKind } = currentViewLoad()
  const operationId = newClientId()
  const clientAttemptId = newClientId()
  const aiTraceId = matching(traceId, ID)
  let answer: { requestId?: string; backendRelease?: string } = {}
  let hasAnswer = false
  let isVisible = false
  let hasError = false
  let toolCallCount = 0
  let serverDoneMs: number | undefined
  let hasEnded = false

  const durationMs = () => Math.round(nowMs() - startedAt)
  // A function, not a constant, because `answer` is filled in only when the response arrives.
  const context = () => ({
    viewLoadId,
    view,
    entryKind,
    operationId,
    clientAttemptId,
    aiTraceId,
    conversationId: String(conversationId),
    ...answer,
  })
  // Only the first outcome is reported: a `failed` after `ended` sends no second one. With
  // 'missing', `serverDoneMs` stays undefined, as the server never said it was done.
  function serverDone(outcome: string, reason: string) {
    if (hasEnded) return
    hasEnded = true
    const duration = durationMs()
    if (outcome !== 'missing') serverDoneMs = duration
    emitSampledTelemetry(
      'ai_stream_server_done',
      { ...context(), outcome, reason, durationMs: duration },
      true,
    )
  }

  trackEvent('ai_stream_started', { conversationId })
  return {
    headers: {
      'X-KLVR-Operation-Id': operationId,
      'X-KLVR-Client-Attempt-Id': clientAttemptId,
      'X-KLVR-View-Load-Id': viewLoadId,
    },
    answered({ headers }: Response) {
      answer = {
        requestId: matching(headers.get('X-Request-Id'), ID),
        backendRelease: matching(headers.get('X-KLVR-Release'), RELEASE),
      }
    },
    received(event: string, data: string) {
      // Errors and tool calls are counted before the check for empty data, so they count even
      // without any.
      if (event === 'error') hasError = true
      if (event === 'tool.call') toolCallCount += 1
      if (!data || data === '[DONE]') return
      const isAnswer = event === 'message.delta'
      if (isAnswer && !hasAnswer) {
        hasAnswer = true
        trackEvent('ai_stream_first_token', { conversationId, durationMs: durationMs() })
      }
      // Reasoning can be visible before the answer. If reasoning comes at 800 ms and the first
      // answer text at 2100, this event reports 800 with kind 'reasoning', and the first token
      // reports 2100.
      if ((isAnswer || event === 'reasoning.delta') && !isVisible) {
        isVisible = true
        const kind = isAnswer ? 'answer' : 'reasoning'
        trackEvent('ai_stream_first_visible', { ...context(), durationMs: durationMs(), kind })
      }
    },
    ended(hasDoneEvent: boolean) {
      // A missing done event outranks an error event: a stream that had both problems is reported
      // as 'missing'.
      if (!hasDoneEvent) serverDone('missing', 'eof_without_done')
      else if (hasError) serverDone('error', 'error_event')
      else serverDone('success', 'done_event')
    },
    /** Call it once the finished answer has been processed, successfully or not. */
    settled(outcome: 'success' | 'error', postprocessMs: number) {
      const times = { durationMs: durationMs(), postprocessMs: Math.round(postprocessMs), serverDoneMs }
      emitSampledTelemetry('ai_stream_postprocess_finished', { ...context(), outcome, ...times }, true)
      const name = outcome === 'success' ? 'ai_stream_completed' : 'ai_stream_abandoned'
      trackEvent(name, { conversationId, durationMs: durationMs(), toolCallCount })
    },
    failed(reason: 'aborted' | 'idle_timeout' | 'stream_failed') {
      serverDone(reason === 'aborted' ? 'canceled' : 'error', reason)
      trackEvent('ai_stream_abandoned', { conversationId, durationMs: durationMs(), toolCallCount })
    },
  }
}
