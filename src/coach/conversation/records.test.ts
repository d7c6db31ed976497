/*
 * Pins down how raw records become messages and conversations, and what is then concluded from
 * them: which messages are replies, whether an answer is still awaited, which day a conversation
 * belongs to and which reply can be saved as a note. The cases build their messages with
 * `newMessage`, which stamps the current time, so a question counts as recent unless the case sets
 * `createdAt` itself.
 */
import { expect, test } from 'vitest'
import { saveTurnReplyIndex } from './notes'
import {
  isAnswerAwaited,
  isConversationToday,
  isToolPlumbingMessage,
  newMessage,
  normalizeConversation,
  normalizeServerMessage,
  toWireMessage,
} from './records'
import { conversationTitle } from '@/lib/coach/conversation-title'

test('a message from the service is normalised, even if fields are missing or malformed', () => {
  expect(normalizeServerMessage(null)).toMatchObject({ role: 'assistant', content: '', toolCalls: null })
  // Each malformed part fails by itself. '好吗' is too short for a chip, and of the three left the
  // limit keeps two. The value '5' is text, not a number, so it becomes null. `toEqual` would
  // reject a `stopped` field, so this also shows that the text 'true' doesn't count as true.
  expect(
    normalizeServerMessage({
      id: 7,
      role: 'tool',
      content: 3,
      createdAt: 12,
      stopped: 'true',
      toolCalls: [{ id: 1, name: 'drawChart' }, { id: 2 }, null],
      replyChips: [
        { label: '短', send: ' 好吗 ' },
        { label: ' 一 ', send: ' 明天怎么跑 ' },
        { send: '周末怎么跑' },
        { send: '下周怎么跑' },
      ],
      attachments: [{ fileName: '没有编号.png' }],
      sources: [{ cite: 'a', title: '丹尼尔斯', docTitle: ' ', libraryDelisted: false }, { cite: 'b' }],
      formAnswer: { cardId: 'c', answers: [{ questionId: 'q', value: '5' }, { text: 'x' }] },
    }),
  ).toEqual({
    id: '7',
    role: 'tool',
    content: '3',
    createdAt: undefined,
    toolCalls: [{ id: '1', name: 'drawChart', arguments: '' }],
    toolCallId: null,
    toolName: null,
    replyChips: [
      { label: '一', send: '明天怎么跑' },
      { label: '', send: '周末怎么跑' },
    ],
    attachments: null,
    sources: [
      {
        key: null,
        cite: 'a',
        title: '丹尼尔斯',
        locator: null,
        sourceType: null,
        planExample: false,
        digest: null,
        docTitle: null,
        sourceLine: null,
        libraryDelisted: null,
      },
    ],
    formAnswer: {
      cardId: 'c',
      kind: null,
      purpose: null,
      answers: [{ questionId: 'q', optionIds: null, other: null, value: null, text: null }],
    },
  })
})

test('a message is sent without empty fields, and without those that only the page uses', () => {
  const question = newMessage('user', '你好', { id: 'msg_1', createdAt: '2025-03-05T00:00:00Z' })
  // `localOnly`, the empty list of calls and the null fields of `newMessage` must all be gone.
  expect(toWireMessage({ ...question, localOnly: true, toolCalls: [] })).toEqual({
    id: 'msg_1',
    role: 'USER',
    content: '你好',
    createdAt: '2025-03-05T00:00:00Z',
  })
})

test('messages between the coach and his tools are told apart from his replies', () => {
  const toolCalls = [{ id: '1', name: 'listTraining', arguments: '{}' }]
  const isPlumbing = (content: string, calls = toolCalls) =>
    isToolPlumbingMessage(newMessage('assistant', content, { toolCalls: calls }))
  // The limit is 8 characters. The first text has 7, although its three emoji take two UTF-16
  // units each and `length` would say 10; the second has 9. The third is short, but calls no tool.
  expect([isPlumbing('我看一下🏃🏃🏃'), isPlumbing('我看一下你上周的跑'), isPlumbing('好的', [])]).toEqual([
    true,
    false,
    false,
  ])
  // A private note isn't a step towards an answer, so the words beside it count as a reply.
  expect(isPlumbing('好，记下了。', [{ ...toolCalls[0]!, name: 'notePromise' }])).toBe(false)
})

test('a conversation waits for the coach’s words while he only looks things up, unless the question is old', () => {
  const question = newMessage('user', '下周练什么')
  const call = newMessage('assistant', '', { toolCalls: [{ id: '1', name: 'any', arguments: '{}' }] })
  const found = newMessage('tool', '{}', { toolName: 'listPlannedTrainingTasks' })
  // Unlike the lookup above, this tool isn't a read-only one, so its message is an answer in
  // itself.
  const card = newMessage('tool', '{}', { toolName: 'askAthlete' })
  const waits = [[question], [question, call], [question, call, found]]
  const goesOn = [[], [question, call, card], [question, call, found, newMessage('assistant', '慢跑')]]
  expect(waits.map(isAnswerAwaited)).toEqual([true, true, true])
  expect(goesOn.map(isAnswerAwaited)).toEqual([false, false, false])
  // The old date alone makes the difference: with a fresh question the same two messages are
  // awaited above.
  expect(isAnswerAwaited([{ ...question, createdAt: '2025-03-04T09:00:00+08:00' }, call])).toBe(false)
})

test('a conversation belongs to the day of its first question, and is called 新对话 until it has a title', () => {
  const conversation = normalizeConversation({
    id: 5,
    title: 'New Conversation',
    createdAt: '2025-03-04T09:00:00+08:00',
    messages: [
      { role: 'ASSISTANT', createdAt: '2025-03-04T09:00:00+08:00' },
      { role: 'USER', createdAt: '2025-03-05T09:00:00+08:00' },
    ],
    sources: [
      { id: '3', sourceKind: 'library', chapterIndex: '2' },
      { id: 'x', sourceKind: 'MARK' },
      { id: 4, sourceKind: 'FILM' },
    ],
  })
  expect(isConversationToday(conversation, '2025-03-05')).toBe(true)
  // A time of 0 means unknown, so it must not match the first day of 1970.
  expect(isConversationToday({ firstUserAt: null, createdAt: 0 }, '1970-01-01')).toBe(false)
  // The first id is converted and its kind put in capitals, but the chapter index stays null
  // because it came as text. The other two are dropped, one for its id and one for its kind.
  expect(conversation.sources).toMatchObject([
    { id: 3, sourceKind: 'LIBRARY', chapterIndex: null, enabled: true },
  ])
  expect(conversationTitle(conversation)).toBe('新对话')
  expect(conversationTitle({ ...conversation, titleSource: 'MANUAL' })).toBe('New Conversation')
})

test('if the latest question asks for a note, the last reply can be saved as one, unless the coach has drafted a note himself', () => {
  const question = newMessage('user', ' 【存为教练笔记】请整理')
  const reply = newMessage('assistant', '三条原则')
  const draft = newMessage('tool', '{"status":"suggested"}', { toolName: 'suggestCoachNote' })
  expect(saveTurnReplyIndex([reply, question, reply, reply], false)).toBe(3)
  // In turn: there is no reply yet, the coach has drafted a note, and a later question without the
  // mark has taken over.
  for (const messages of [
    [question],
    [question, draft, reply],
    [question, reply, newMessage('user', '好'), reply],
  ])
    expect(saveTurnReplyIndex(messages, false)).toBe(-1)
  expect(saveTurnReplyIndex([question, reply], true)).toBe(-1)
})
