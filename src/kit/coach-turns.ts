/*
 * Builds whole conversations as lists of chat messages, and one answer as a series of timed
 * events. `sampleTurn` puts a turn together from a question, the tool calls and results made by
 * `work`, and the answer. Both forms draw on `TOOL_USES`, so stored and arriving answers show the
 * same tool data. Dates are worked out from today once, when the module loads, and ids come from
 * one shared counter.
 */
import type { ChatMessage } from '@/lib/api/coach'
import { newMessage } from '@/coach/conversation/records'
import { shiftDateKey, todayKey } from '@/lib/time'
import { SAMPLE_REPLIES, SAMPLE_SOURCES } from './coach-replies'

/** Sample conversations, and an answer as it arrives */

const yesterday = shiftDateKey(todayKey(), -1)
const reps = JSON.stringify({
  summary: {
    id: 1,
    name: '6 × 1000 米',
    date: yesterday,
    distanceKm: 12.6,
    sessionType: { type: 'INTERVAL' },
  },
  laps: [228, 231, 233, 232, 236, 238].map((pace, index) => ({
    index: index + 1,
    durationSeconds: pace,
    paceSecPerKm: pace,
    avgBpm: 166 + index * 2,
  })),
})
/**
 * Three days before the intervals, so four days before today.
 */
const easyRun = JSON.stringify({
  activityId: 2,
  detail: {
    summary: {
      id: 2,
      name: 'Morning Run',
      date: shiftDateKey(yesterday, -3),
      distanceKm: 12.2,
      sessionType: { type: 'EASY' },
    },
  },
})
const trend = JSON.stringify({ days: [{ date: yesterday, loadRatio: 1.35 }] })

interface ToolUse {
  name: string
  settings?: object
  result: string
}
/**
 * Other constants pick from this list by position, with `slice` or an index, so a new entry
 * belongs at the end. Even there it joins the turns that take the whole list or an open-ended
 * slice.
 */
const TOOL_USES: ToolUse[] = [
  { name: 'getTrainingActivityDetail', settings: { purpose: '后面几组为什么掉速' }, result: reps },
  { name: 'resolveTrainingActivity', result: easyRun },
  { name: 'getTrainingLoadTrend', result: trend },
  { name: 'retrieveTrainingKnowledge', settings: { query: '间歇课第一组跑太快' }, result: '{"hits":[]}' },
]

/**
 * Shared by all kinds of id, so no number comes twice, even across conversations. The first turn
 * below, with two tools, gets question-1, call-2, call-3, step-4, tool-5, tool-6 and answer-7.
 */
let last = 0
const idOf = (kind: string) => `${kind}-${(last += 1)}`

const work = (uses: readonly ToolUse[]): ChatMessage[] => {
  // The calls are made first because every tool message needs the id of its call, found by
  // position in `uses`. A use without `settings` gets the arguments `{}`.
  const calls = uses.map(({ name, settings = {} }) => ({
    id: idOf('call'),
    name,
    arguments: JSON.stringify(settings),
  }))
  return [
    newMessage('assistant', '', { id: idOf('step'), toolCalls: calls }),
    ...uses.map(({ name, result }, index) =>
      newMessage('tool', result, { id: idOf('tool'), toolCallId: calls[index]!.id, toolName: name }),
    ),
  ]
}

/**
 * `more` is spread last, so it can replace the id and the sources, even with undefined. Without
 * `uses` the turn is just the question and the answer.
 */
export const sampleTurn = (
  question: string,
  answer: string,
  more: Partial<ChatMessage> = {},
  uses: readonly ToolUse[] = [],
): ChatMessage[] => [
  newMessage('user', question, { id: idOf('question') }),
  ...(uses.length ? work(uses) : []),
  newMessage('assistant', answer, { id: idOf('answer'), sources: SAMPLE_SOURCES, ...more }),
]

export const CONVERSATION: ChatMessage[] = [
  ...sampleTurn('膝盖有点疼，还能跑吗？', SAMPLE_REPLIES.短答, {}, TOOL_USES.slice(1, 3)),
  ...sampleTurn(
    '昨天的间歇为什么越跑越慢？',
    `${SAMPLE_REPLIES.间歇}\n\n## 可以接着问\n- 下次第一组怎么压住？\n- 这周还能再上一次强度吗？`,
    {},
    TOOL_USES,
  ),
]

/**
 * The answers differ through `more`: one is marked as stopped, one is local and has its id set to
 * undefined, and the last is an empty text after a tool result.
 */
export const INCOMPLETE_ANSWERS: Record<string, ChatMessage[]> = {
  停下了: sampleTurn(
    '帮我看看这个月',
    '这个月跑了 286 公里，比上个月多',
    { stopped: true },
    TOOL_USES.slice(0, 3),
  ),
  没答完: sampleTurn(
    '帮我看看这个月',
    'AI 服务连接刚刚中断了。我没有拿到可靠结果，请重试这条问题。',
    { id: undefined, localOnly: true },
    [TOOL_USES[0]!, { name: 'rememberFact', result: '{"error":"unavailable"}' }],
  ),
  没有回答: sampleTurn('帮我看看这个月', '', {}, TOOL_USES.slice(2, 3)),
}

/**
 * Replies and tools repeat every three turns. With 4, 3 and 2 tool uses, the turns have 7, 6 and 5
 * messages, so a `count` of 3 gives 18 messages, and 0 gives an empty list.
 */
export const longConversation = (count: number): ChatMessage[] =>
  Array.from({ length: count }, (_, index) =>
    sampleTurn(
      `第 ${index + 1} 个问题：这周怎么跑？`,
      Object.values(SAMPLE_REPLIES)[index % 3]!,
      {},
      TOOL_USES.slice(index % 3),
    ),
  ).flat()

// ---- An answer as it arrives: events, each with the pause before it in ms, then the text ----

type Arrival = [number, string, object]

/**
 * The title doubles as `bookKey`, and the `retrieval.result` event repeats it, so hits can be
 * matched to the books read.
 */
const book = (title: string, chapterIndex: number, chapterTitle: string, status = 'read') => ({
  sourceId: title,
  sourceKind: 'LIBRARY',
  bookKey: title,
  title,
  chapterIndex,
  chapterTitle,
  chars: 3200,
  summary: '第一组冲快三五秒，后面每组都要还。',
  status,
})
/**
 * The caller chooses the id here, because the later `tool.result` event must name the same one.
 */
const called = (id: string, { name, settings = {} }: ToolUse): object => ({
  id,
  name,
  arguments: JSON.stringify(settings),
})

/**
 * The pauses add up to 7.1 seconds. Two books are read and one is skipped, hence a `bookCount` of
 * 2, and the hits per book, 3 and 2, make up the 5.
 */
export const ANSWER_EVENTS: Arrival[] = [
  [300, 'step.start', { step: 0 }],
  [200, 'reasoning.delta', { content: '她问的是昨天那堂间歇。先看每组的配速，' }],
  [900, 'reasoning.delta', { content: '再看看这几天累不累。' }],
  [700, 'tool.call', called('a', TOOL_USES[0]!)],
  [100, 'tool.call', called('b', TOOL_USES[2]!)],
  [1200, 'tool.result', { id: 'a', name: TOOL_USES[0]!.name, result: reps }],
  [500, 'tool.result', { id: 'b', name: TOOL_USES[2]!.name, result: trend }],
  [300, 'step.start', { step: 1 }],
  [100, 'source.read', book('组与组之间', 2, '最后一组定成败')],
  [900, 'source.read', book('马拉松三十周：从零到完赛', 5, '跑不完的间歇')],
  [700, 'source.read', { ...book('最后十公里', 3, '配速', 'skipped'), reason: 'budget-exhausted' }],
  [300, 'retrieval.start', { bookCount: 2 }],
  [
    900,
    'retrieval.result',
    {
      hits: 5,
      books: [
        { title: '组与组之间', bookKey: '组与组之间', hits: 3 },
        { title: '马拉松三十周：从零到完赛', bookKey: '马拉松三十周：从零到完赛', hits: 2 },
      ],
    },
  ],
]
export const STREAMED_ANSWER = `${SAMPLE_REPLIES.间歇}\n\n可以接着问：\n- 下次第一组怎么压住？\n- 心率 176 算不算高？`
