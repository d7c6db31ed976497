/*
 * Sends streamed events through reduceStreamEvent and buildProcessTimeline and checks the words
 * that come out, so both the grouping into steps and the wording are covered. Each list of events
 * goes through logOf, which starts from a new turn at time 0; the times in the lists are therefore
 * ms since the turn began. LOOKS and FOUND are the shared beginning of several tests: a thought,
 * two lookups and their results.
 */
import { expect, test } from 'vitest'
import { newTurn, reduceStreamEvent } from '../conversation/reduce'
import { processStopSummary, receiptSummaryText } from './summary'
import { buildProcessTimeline } from './timeline'

type Heard = [at: number, event: string, data: object]

/** The log that these events produce while the coach answers */
const logOf = (heard: readonly Heard[]) =>
  heard.reduce(
    (turn, [at, event, data]) => reduceStreamEvent(turn, { event, data, rawData: '' }, at),
    newTurn(0),
  ).process

/**
 * Arguments and results are JSON text in the events, so the helpers turn plain values into
 * strings.
 */
const call = (id: string, name: string, settings = {}) => ({ id, name, arguments: JSON.stringify(settings) })
const result = (id: string, name: string, found: unknown) => ({ id, name, result: JSON.stringify(found) })

/**
 * Both lookups belong to step 1, and the second starts before the first has its result, so they
 * share one card.
 */
const LOOKS: Heard[] = [
  [100, 'step.start', { step: 1 }],
  [200, 'reasoning.delta', { content: '先看记录' }],
  [2400, 'tool.call', call('a', 'listTrainingActivities')],
  [2500, 'tool.call', call('b', 'getTrainingLoadTrend')],
]
/**
 * Until the second of these results the card counts as running.
 */
const FOUND: Heard[] = [
  [4000, 'tool.result', result('a', 'listTrainingActivities', [1, 2])],
  [5000, 'tool.result', result('b', 'getTrainingLoadTrend', {})],
]

// The cases go from an empty log to the answer. The analysis shows its reported line instead of
// its tool's title, and of the two experts one is back while the other still runs.
test.each<[string, Heard[]]>([
  ['教练在看你的问题', []],
  ['教练在想', LOOKS.slice(0, 2)],
  ['正在看训练信息', LOOKS],
  ['教练在整理刚才看到的', [...LOOKS, ...FOUND]],
  [
    '按强度分开',
    [
      [1, 'tool.call', call('a', 'analyzeTraining')],
      [2, 'analysis.progress', { content: '按强度分开' }],
    ],
  ],
  [
    '翻到《组与组之间》第\u00a02\u00a0章的 AI 导读 · 第 1/2 本',
    [
      [1, 'source.read', { status: 'read', title: '组与组之间', chapterIndex: 2 }],
      [2, 'source.read', { status: 'scoped', title: '最后十公里', chapterIndex: 3 }],
    ],
  ],
  [
    '2 位专家在看 · 已回来 1 位',
    [
      [1, 'expert.delta', { name: 'load', label: '负荷', status: 'running' }],
      [2, 'expert.delta', { name: 'body', label: '身体', status: 'running' }],
      [3, 'expert.delta', { name: 'load', status: 'ok' }],
    ],
  ],
  ['教练在写回答', [...LOOKS, [6000, 'message.delta', { content: '先' }]]],
])('the line above the answer says what the coach is doing: %s', (title, heard) => {
  expect(buildProcessTimeline(logOf(heard)).title).toBe(title)
})

test('things that the coach looked up together count as one step, and his thoughts as none', () => {
  // The answer starts at 65,000 ms, which is the time that the receipt shows below.
  const heard: Heard[] = [...LOOKS, ...FOUND, [65_000, 'message.delta', { content: '好' }]]
  const timeline = buildProcessTimeline(logOf(heard))
  // The thought is a single delta, yet it shows 1 秒, the least that secondsOf gives. The lookups
  // last from the first call at 2400 to the last result at 5000, so 2600 ms.
  expect(timeline.cards).toMatchObject([
    { kind: 'think', title: '想了 1 秒' },
    { title: '看了 2 项训练信息', durationMs: 2600, items: [{ text: '训练记录' }, { text: '负荷趋势' }] },
  ])
  expect(receiptSummaryText(timeline, timeline.answerAt)).toBe('做了 1 件事 · 用时 1 分 5 秒')
  // Without meaningful times the 9 ms passed here are ignored.
  expect(receiptSummaryText(buildProcessTimeline(logOf(heard), { isTimed: false }), 9)).toBe('做了 1 件事')
})

test('searching several books for passages is shown as one step', () => {
  const books = [
    { title: '组与组之间', bookKey: 'reps', hits: 3 },
    { title: '最后十公里', bookKey: 'end', hits: 2 },
  ]
  // The call opens a knowledge step and the start of the search, with its 2 books, a books step;
  // mergeBooks has to join them.
  const { cards } = buildProcessTimeline(
    logOf([
      [1, 'tool.call', call('a', 'retrieveTrainingKnowledge', { query: '间歇' })],
      [2, 'retrieval.start', { bookCount: 2 }],
      [3, 'retrieval.result', { hits: 5, books }],
      [4, 'tool.result', result('a', 'retrieveTrainingKnowledge', {})],
    ]),
  )
  expect(cards).toMatchObject([{ kind: 'books', title: '翻了 2 本书的 AI 导读', summary: '共命中 5 段' }])
})

test('private notes of the coach aren’t shown as steps', () => {
  // The private call makes no step, and its result is dropped because no call with that id was
  // kept.
  const heard: Heard[] = [
    [1, 'tool.call', call('a', 'noteJudgment')],
    [2, 'tool.result', result('a', 'noteJudgment', {})],
  ]
  expect(buildProcessTimeline(logOf(heard)).cards).toEqual([])
})

test('the summary of an unfinished answer says what was done and what wasn’t, each thing once', () => {
  // The weather in step 2 gets a card apart from the lookups in step 1, but both read 看了数据, which
  // must appear once. Remembering fails, and the chart has no result, so it stays unfinished.
  const heard: Heard[] = [
    ...LOOKS,
    ...FOUND,
    [6000, 'step.start', { step: 2 }],
    [6100, 'tool.call', call('c', 'getWeather')],
    [6200, 'tool.result', result('c', 'getWeather', {})],
    [6300, 'tool.call', call('d', 'rememberFact')],
    [6400, 'tool.result', result('d', 'rememberFact', { error: 'unavailable' })],
    [6500, 'tool.call', call('e', 'drawChart')],
  ]
  const timeline = buildProcessTimeline(logOf(heard))
  // A stop starts with 已 and says nothing about the answer; a failure has no 已 and ends with how
  // far the answer got.
  expect(processStopSummary(timeline, 'stopped', false)).toBe('已看了数据，没记住，「正在画图」还没做完')
  expect(processStopSummary(timeline, 'failed', true)).toBe(
    '看了数据，没记住，「正在画图」还没做完，回答只写了一半',
  )
  // With no cards at all, the state of the answer is all there is to tell.
  expect(processStopSummary(buildProcessTimeline([]), 'failed', false)).toBe('回答没有写')
})
