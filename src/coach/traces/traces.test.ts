/*
 * Checks how stored traces are prepared for display: turns are grouped into conversations, an
 * agent's result is split into interactions, and events and durations get their texts. The
 * functions are pure, so the tests pass in small hand-made records and compare what comes back.
 */
import { expect, test } from 'vitest'
import type { TraceDetail, TraceEvent, TraceSummary } from '@/lib/api/ai-traces'
import { groupTracesByConversation, spanText, traceEventLabel, traceInteractions } from './traces'

test('the traces of single turns are grouped by conversation, in the order of the list', () => {
  const turn = (conversationId: number, traceId: string, status: TraceSummary['status'] = 'COMPLETED') => ({
    conversationId,
    traceId,
    status,
  })
  // The `null` entry and the turn without a trace ID leave no mark, so conversation 9 ends up with
  // one trace, not two.
  const groups = groupTracesByConversation([
    turn(7, 'a'),
    null,
    turn(9, 'b', 'FAILED'),
    turn(7, 'c'),
    turn(9, ''),
  ])
  expect(
    groups.map(({ title, traces }) => [title, traces.map((trace) => [trace.traceId, trace.roundNumber])]),
  ).toEqual([
    [
      '对话 #7',
      [
        ['a', 1],
        ['c', 2],
      ],
    ],
    ['对话 #9', [['b', 1]]],
  ])
  expect(groups[1]).toMatchObject({ traceCount: 1, failedCount: 1, totalTokens: null })
})

test('an agent’s result names the agents that continue with it', () => {
  const log = (agent: string) => ({
    agent,
    messages: [{ role: 'user' }, { role: 'assistant', content: agent }],
  })
  const logs = ['interval_specialist', 'lead_adjust_coach', 'lead_performance_coach'].map(log)
  const result: TraceEvent = {
    sequence: 1,
    eventType: 'ASYNC_JOB_RESULT',
    payloadJson: { resultJson: { planResult: { audit: { logs } } } },
  }
  const trace = { events: [result] } as unknown as TraceDetail
  const [first] = traceInteractions(trace, result)
  expect(first).toMatchObject({ interactionCount: 3, outputMessage: { content: 'interval_specialist' } })
  // The order is that of the handoff table, not of the logs, where `lead_adjust_coach` comes
  // first.
  expect(first!.nextInteractions.map(({ agent }) => agent)).toEqual([
    'lead_performance_coach',
    'lead_adjust_coach',
  ])

  // As soon as the trace has an `AI_INTERACTION` event, the logs inside the result are no longer
  // used.
  const heard = { events: [result, { sequence: 2, eventType: 'AI_INTERACTION' }] } as unknown as TraceDetail
  expect(traceInteractions(heard, result)).toEqual([])
})

test.each([
  ['TOOL_CALL', { subagent: 'x' }, '子代理工具 · step ?'],
  ['TOOL_CALL', { subagent: 'x', role: 'parent-spawn' }, '父代理召唤子代理'],
  ['TOOL_CALL', {}, '工具调用'],
  ['NEW_THING', {}, '扩展事件 · NEW_THING'],
])('a trace event of the type %s with %o is called “%s”', (eventType, payloadJson, label) => {
  expect(traceEventLabel({ sequence: 1, eventType, payloadJson })).toBe(label)
})

// The number of decimals is chosen before rounding, so 9999 ms becomes “10.0 s” while 10,000 ms
// becomes “10 s”.
test('durations are shown in milliseconds or seconds', () => {
  expect([null, 999, 1000, 9999, 10_000].map(spanText)).toEqual(['—', '999 ms', '1.0 s', '10.0 s', '10 s'])
})
