/*
 * Feeds hand-made stream events through the reducer and checks the turns that come out. `play`
 * folds a list of events over a turn, on a clock that starts at START, so an expected time follows
 * from an event's place in its list. The later tests pass such turns on to the records of past
 * answers and to the merge after a break.
 */
import { expect, test } from 'vitest'
import { compactToolResult, keepEarlierText, newTurn, recordTurnProcess, reduceStreamEvent } from './reduce'
import type { StreamingTurn } from './turn'

const START = 1_000_000

/** Applies events [name, data, ms since the start]. Without a time they come a second apart. */
function play(events: [string, unknown, number?][], turn = newTurn(START)): StreamingTurn {
  // The clock moves on inside the fold, so an event with a time also shifts those after it: after
  // one at 5000, the next without a time comes at 6000. The very first comes at 1000, not at 0.
  let now = START
  return events.reduce((before, [event, data, at]) => {
    now = at === undefined ? now + 1000 : START + at
    const rawData = typeof data === 'string' ? data : JSON.stringify(data)
    return reduceStreamEvent(before, { event, data, rawData }, now)
  }, turn)
}

test('an answer collects words, thoughts and tool calls from the events, and logs them', () => {
  const turn = play([
    ['step.start', { step: 1 }],
    ['reasoning.delta', { content: '先看' }],
    ['tool.call', { id: 'a', name: 'listTraining', arguments: '{}' }],
    ['tool.call', { id: 'a', name: 'listTraining', arguments: '{}' }],
    ['analysis.progress', { content: ' 读了 3 次 ' }],
    ['analysis.progress', { content: '读了 3 次' }],
    ['tool.result', { id: 'a', result: 'x'.repeat(700) }],
    ['analysis.progress', { content: '没有工具在跑' }],
    ['step.start', { step: 2 }],
    ['reasoning.delta', { content: '再想' }],
    ['message.delta', '这周'],
    ['message.delta', { content: '跑得不错' }],
    ['tool.result', { id: 'b', result: '{}' }],
    ['message.delta', { content: 7 }],
    ['tool.call', { name: 'without id' }],
    ['unheard.of', { content: '?' }],
  ])
  // Once trimmed, the second progress text equals the first and adds no line. The one after the
  // result finds no running tool and is dropped.
  expect(turn).toMatchObject({
    content: '这周跑得不错7',
    step: 2,
    reasoningSteps: [
      { step: 1, text: '先看' },
      { step: 2, text: '再想' },
    ],
    toolCalls: [
      { id: 'a', name: 'listTraining', status: 'complete', result: 'x'.repeat(700), progress: ['读了 3 次'] },
      { id: 'b', name: 'unknownTool', status: 'complete' },
    ],
  })
  // The repeated call at second 4 leaves no entry, but the repeated progress at 6 does. Of the
  // answer only the first piece is logged, at 11.
  expect(turn.process.map(({ kind, at }) => `${kind} ${at / 1000}`)).toEqual([
    'step 1',
    'think 2',
    'tool.call 3',
    'analysis 5',
    'analysis 6',
    'tool.result 7',
    'step 9',
    'think 10',
    'answer 11',
    'tool.result 13',
  ])
  expect(turn.process.find(({ kind }) => kind === 'tool.result')).toMatchObject({ result: '{}' })
})

test('whatever an event doesn’t change stays the same object', () => {
  const before = play([
    ['tool.call', { id: 'a', name: 'drawChart', arguments: '{}' }],
    ['message.delta', { content: '好' }],
  ])
  const after = play([['message.delta', { content: '的' }]], before)
  expect(after.toolCalls).toBe(before.toolCalls)
  expect(after.process).toBe(before.process)
  // An ignored event must give back the very turn it got, not an equal copy.
  for (const nothing of [
    ['message.delta', { content: '' }],
    ['expert.delta', { name: 'x', status: 'resting' }],
    ['reasoning.effort', { effectiveEffort: 'low' }],
    ['source.read', { title: '丹尼尔斯', status: 'lost' }],
  ] as const)
    expect(play([[...nothing]], before)).toBe(before)
})

test('a heartbeat corrects the start time, and several in a row are one log entry', () => {
  const turn = play([
    ['heartbeat', { elapsedMs: 5000 }],
    ['heartbeat', { elapsedMs: 100 }],
    ['heartbeat', {}],
  ])
  // The first beat comes at 1000 and reports 5000, so the answer began 4000 before START. The
  // second reports less and can't move the start later again. The third reports nothing: its 7000
  // is 3000 on the clock plus those 4000.
  expect(turn.startedAt).toBe(START - 4000)
  expect(turn.process).toEqual([{ kind: 'heartbeat', elapsedMs: 7000, at: 7000 }])
})

test('the log of an answer, the number of logs and the length of logged results are limited', () => {
  const steps = Array.from({ length: 450 }, (_, step) => ['step.start', { step }] as [string, unknown])
  const turn = play(steps)
  expect(turn.process).toHaveLength(400)
  expect(turn.process[0]).toMatchObject({ step: 50 })
  const records = Array.from({ length: 61 }, (_, id) => `q${id}`).reduce(
    (before, id) => recordTurnProcess(before, id, turn, 'done', START),
    new Map() as Parameters<typeof recordTurnProcess>[0],
  )
  expect([...records.keys()].slice(0, 1)).toEqual(['q1'])
  expect(records.size).toBe(60)
  expect(recordTurnProcess(records, 'q', newTurn(START), 'stopped', START)).toBe(records)
  // As JSON this is longer than 600 characters, so only the error is kept, cut from 900 to 200.
  const failure = { error: 'e'.repeat(900), rows: [] }
  expect(JSON.parse(compactToolResult(JSON.stringify(failure)))).toEqual({ error: 'e'.repeat(200) })
})

test('after a break the earlier text stays until the resumed stream is longer or says something else', () => {
  const before = play([['message.delta', { content: '先慢跑二十分钟' }]])
  const resumed = newTurn(START, before)
  const said = (content: string) =>
    keepEarlierText(play([['message.delta', { content }]], resumed), before).content
  expect(keepEarlierText(resumed, before).content).toBe('先慢跑二十分钟')
  expect(said('先慢跑')).toBe('先慢跑二十分钟')
  expect(said('先慢跑二十分钟，再')).toBe('先慢跑二十分钟，再')
  expect(said('今天休息')).toBe('今天休息')
})
