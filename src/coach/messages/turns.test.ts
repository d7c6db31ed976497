/*
 * Checks how a flat list of messages becomes turns with replies, cards and work, and when a
 * question can be asked again. The helpers build messages with fixed ids and times, and the tests
 * pass their own small card kinds to `buildTurns`, so that most results don't depend on the real
 * cards. Where a test passes earlier turns as the second argument, it checks what is reused from
 * them.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '@/lib/api/coach'
import { newMessage } from '../conversation/records'
import { buildTurns, retryReasonOf } from './turns'

/**
 * The fixed `createdAt` matters: turns are reused only if their messages agree in it, so two
 * separately built conversations must not differ by the clock.
 */
const message = (role: ChatMessage['role'], id: string, content: string, more: Partial<ChatMessage> = {}) =>
  newMessage(role, content, { id, createdAt: '2026-12-24T08:00:00Z', ...more })
/**
 * The call id follows from the message id: `t1` gives `call-t1`, the id used in `calls`.
 */
const tool = (id: string, toolName: string, content: string) =>
  message('tool', id, content, { toolName, toolCallId: `call-${id}` })
const calls = [{ id: 'call-t1', name: 'rememberFact', arguments: '' }]

/**
 * A function, so that each call gives new objects with equal content, as when a conversation is
 * read again.
 */
const conversation = () => [
  message('assistant', 'a0', '早'),
  message('user', 'q1', '记住周三晚上不能跑'),
  message('assistant', 's1', '好。', { toolCalls: calls }),
  tool('t1', 'rememberFact', '{"status":"remembered","text":"周三晚上不能跑"}'),
  message('assistant', 'a1', '记下了。'),
  message('user', 'q2', '还有呢'),
]

const cards = [
  {
    // Accepts a record with a `text`, whatever the tool, so a missing card is due to the data or
    // to a check made before this one.
    read: ({ record }: { record: Record<string, unknown> }) => (record.text ? { text: record.text } : null),
    card: {},
  },
]

// `a0` comes before any question and gets a turn with `question: null`. `s1` has words, but also
// tool calls, so it counts as work and not as a reply.
test('a question, the tool calls for it and the replies are one turn', () => {
  expect(buildTurns(conversation(), [], cards)).toMatchObject([
    { key: 'a0', question: null, replies: [{ id: 'a0' }] },
    {
      key: 'q1',
      replies: [{ id: 'a1' }],
      cards: [{ key: 't1', data: { text: '周三晚上不能跑' } }],
      work: [{ id: 's1' }, { id: 't1' }],
    },
    { key: 'q2', replies: [], cards: [] },
  ])
})

test('something that the coach looked up can have a card, but his private notes can’t', () => {
  // Both results have the same content, so only the tool's name can decide which one gets a card.
  const found = (toolName: string) => tool(toolName, toolName, '{"text":"8 公里"}')
  const [turn] = buildTurns([found('getTodayBrief'), found('noteJudgment')], [], cards)
  expect(turn!.cards.map(({ key }) => key)).toEqual(['getTodayBrief'])
})

test('a card that shows the same as one in an earlier turn is marked as repeated', () => {
  const shown = (id: string, once: string) => tool(id, 'lookupStrengthMove', JSON.stringify({ once }))
  // Returns the record itself, so `once` from the tool's JSON ends up in the card's data.
  const kinds = [{ read: ({ record }: { record: object }) => record, card: {} }]
  const messages = [
    message('user', 'q1', '力量怎么练'),
    shown('t1', 'squat'),
    message('user', 'q2', '再说一次'),
    shown('t2', 'squat'),
    shown('t3', 'plank'),
  ]
  const first = buildTurns(messages.slice(0, 2), [], kinds)
  const cardsOf = (before: typeof first) =>
    buildTurns(messages, before, kinds).map(({ cards: own }) => own.map(({ data }) => data.isRepeated))
  expect(cardsOf([])).toEqual([[undefined], [true, undefined]])
  // Here the first turn is reused, not built. Its `squat` must still be noted as shown, or `t2`
  // would lose its mark.
  expect(cardsOf(first)).toEqual([[undefined], [true, undefined]])
})

// The third result has a `text` that the kind would accept, so it must be turned away because of
// its `error`. The last one is valid but lacks the text.
test.each(['{"status":', '[]', '{"error":"gone","text":"x"}', '{"status":"remembered"}'])(
  'a tool result without usable data has no card: %s',
  (content) => {
    const messages = conversation().map((message) =>
      message.id === 't1' ? { ...message, content } : message,
    )
    expect(buildTurns(messages, [], cards)[1]).toMatchObject({
      cards: [],
      replies: [{ content: '记下了。' }],
    })
  },
)

test('turns without changes stay the same objects when a conversation is read again', () => {
  const before = buildTurns(conversation())
  // `a2` follows no new question, so it joins the turn of `q2`. That turn grows from one message
  // to two and is built anew.
  const after = buildTurns([...conversation(), message('assistant', 'a2', '没有了。')], before)
  expect(after.map((turn, index) => turn === before[index])).toEqual([true, true, false])
})

// A stopped reply without text still counts as empty, while a `localOnly` one is failed even
// though it has text. A question without an id can't be repeated, and in the last case the card
// alone counts as an answer.
test.each<[string | null, ChatMessage[]]>([
  [null, [message('user', 'q', '？'), message('assistant', 'a', '好')]],
  ['empty', [message('user', 'q', '？'), message('assistant', 's', '', { toolCalls: calls })]],
  ['empty', [message('user', 'q', '？'), message('assistant', 'a', '', { stopped: true })]],
  ['failed', [message('user', 'q', '？'), newMessage('assistant', '断了', { localOnly: true })]],
  [null, [newMessage('user', '？')]],
  [null, conversation().slice(1, 4)],
])('the reason why a question can be asked again is %s (null: it can’t)', (reason, messages) => {
  expect(retryReasonOf(buildTurns(messages, [], cards)[0]!)).toBe(reason)
})
