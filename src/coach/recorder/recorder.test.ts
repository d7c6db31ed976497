// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { MessageFeedback } from '@/lib/api/coach'
import { appendFeedbackSection, captureFinalResponse, renderFinalResponseMarkdown } from './final-response'
import { normalizeTraceId, startRecord } from './record'

// In turn: spaces are trimmed, signs outside the allowed set, names made only of dots and slashes
// are refused, a long id is cut to 96 characters, and null counts as empty.
test.each([
  [' trial-7 ', 'trial-7'],
  ['跟踪', ''],
  ['..', ''],
  ['a/b', ''],
  ['x'.repeat(100), 'x'.repeat(96)],
  [null, ''],
])('the trace id %s, which must be valid in a header and as a folder’s name, becomes “%s”', (value, id) => {
  expect(normalizeTraceId(value)).toBe(id)
})

/**
 * Goes through the window like a real event, so the listener of startRecord is tested as well.
 */
const hear = (event: string, rawData: string) =>
  window.dispatchEvent(
    new CustomEvent('klvr-ai-harness', { detail: { eventType: 'sse.event', payload: { event, rawData } } }),
  )

test('the answer is put together from the recorded events, and only the latest 2000 events are kept', () => {
  const record = startRecord('trial')
  // Each delta has another form: a record, a JSON string, plain text and a null content, which
  // adds nothing.
  for (const data of ['{"content":"你"}', '"好"', '!', '{"content":null}']) hear('message.delta', data)
  // Must not show up in the answer, as it isn't a message delta.
  hear('reasoning.delta', '{"content":"想"}')
  const final = captureFinalResponse('trial', record.events, [], [])
  expect(final).toMatchObject({ assistantSseText: '你好!', scrollMetrics: null, feedbackSummary: null })
  expect(record.events[0]!.eventType).toBe('manual_recorder.started')

  // Six events are there already, so 2000 more push out exactly those, including the one for the
  // start.
  for (let more = 0; more < 2000; more++) hear('heartbeat', '')
  expect(record.events.length).toBe(2000)
  expect(record.events[0]!.eventType).toBe('sse.event')
  record.stop()
  hear('message.delta', '"x"')
  expect(record.events.length).toBe(2000)
})

test('the report ends with the ratings', () => {
  // Has no job id, plan id or date, so the report must omit their lines.
  const rated = { messageId: 'm', rating: 'UP', comment: null, metadata: { target: 'generated-plan-draft' } }
  const final = captureFinalResponse('trial', [], [], [])
  const report = appendFeedbackSection(renderFinalResponseMarkdown(final), [
    rated as unknown as MessageFeedback,
  ])
  expect(report.slice(report.indexOf('## Feedback'))).toBe(
    '## Feedback\n### 1. Plan draft\n- Message ID: m\n- Rating: UP\n- Comment: _No comment._\n- Target: generated-plan-draft',
  )
})
