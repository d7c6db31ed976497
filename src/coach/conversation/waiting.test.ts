/*
 * Checks how stored messages and the exchanges held beside them become one list, and how an outbox
 * moves questions between `items` (waiting) and `asked` (sent, not yet settled). The outbox cases
 * feed one result into the next and use `away` and `both` twice, so they also rely on each
 * function leaving its argument unchanged. The last test takes the boxes through JSON and back.
 */
import { expect, test } from 'vitest'
import { joinMessages, type Exchange } from './exchanges'
import {
  afterTurn,
  cameBack,
  EMPTY_OUTBOX,
  leaving,
  messageIdOf,
  newSend,
  readOutboxes,
  settleAsked,
  withoutSend,
  withOutbox,
  type Outbox,
} from './outbox'
import { newMessage } from './records'

/**
 * The id doubles as the content, so the expected lists below can name stored messages by their
 * ids.
 */
const said = (id: string, content = id) => newMessage('assistant', content, { id })
const asked = (id: string) => ({ ...newMessage('user', id), id })
const exchange = (id: string, reply: string | null = null, former: string[] = []): Exchange => ({
  question: asked(id),
  former,
  reply: reply === null ? null : newMessage('assistant', reply, { stopped: true }),
})

// Columns: case name, ids of the stored messages, exchanges, index of the exchange still being
// answered (null for none), and the contents expected in order.
test.each<[string, string[], Exchange[], number | null, string[]]>([
  ['nothing but the service knows', ['q1', 'a1'], [], null, ['q1', 'a1']],
  ['a question on its way', ['q1', 'a1'], [exchange('q2')], 0, ['q1', 'a1', 'q2']],
  ['half an answer is stored while it grows', ['q1', 'a1'], [exchange('q1')], 0, ['q1']],
  [
    'the stored answer takes the place of what was heard',
    ['q1', 'a1'],
    [exchange('q1', 'heard')],
    null,
    ['q1', 'a1'],
  ],
  ['what was said before a stop stays', ['q1'], [exchange('q1', 'half')], null, ['q1', 'half']],
  [
    'a cut-in came after it',
    ['q1', 'q2', 'a2'],
    [exchange('q1', 'half'), exchange('q2')],
    null,
    ['q1', 'half', 'q2', 'a2'],
  ],
  ['an answer that is only a card stays', ['q1', 'card'], [exchange('q1')], null, ['q1', 'card']],
  ['another try hides the reply before it', ['q1', 'a1'], [exchange('q1', null, ['a1'])], 0, ['q1']],
  [
    'and keeps its own when it is stopped',
    ['q1', 'a1'],
    [exchange('q1', 'new', ['a1'])],
    null,
    ['q1', 'new'],
  ],
])('%s', (_case, stored, exchanges, open, shown) => {
  // The first letter of an id picks the role: q1 is a question, a1 an answer, and card a tool
  // message.
  const kinds = { q: asked, a: said, c: (id: string) => newMessage('tool', id, { id }) }
  const messages = stored.map((id) => kinds[id[0] as keyof typeof kinds](id))
  const joined = joinMessages(messages, exchanges, open === null ? undefined : exchanges[open])
  expect(joined.map(({ content }) => content)).toEqual(shown)
})

const item = (id: string) => ({ id: `q_${id}`, text: id, attachments: [] })
const box = (...ids: string[]): Outbox => ({ ...EMPTY_OUTBOX, items: ids.map(item) })

test('what was typed is always somewhere', () => {
  const [a, b] = [item('a'), item('b')]
  const away = leaving(box('a', 'b'), a)
  expect(away).toMatchObject({ items: [b], asked: [a], held: false })
  expect(cameBack(away, a)).toEqual({ ...box('a', 'b'), held: true })

  // Both questions have left and none waits. If only b turns up among the messages, a returns to
  // `items` and the queue is held; if both do, nothing is left over.
  const both = leaving(away, b)
  expect(settleAsked(both, [asked(messageIdOf(b))])).toEqual({ ...box('a'), held: true })
  expect(settleAsked(both, [asked(messageIdOf(a)), asked(messageIdOf(b))])).toEqual(EMPTY_OUTBOX)
})

test('a queue waits for the runner after whatever went wrong', () => {
  expect(
    ['completed', 'failed', 'canceled', 'cut-in'].map((how) => afterTurn(box('a'), how as never).held),
  ).toEqual([false, true, true, false])
  // A hold needs something to hold: an empty queue isn't held after a failure, and removing the
  // last question lifts the hold.
  expect(afterTurn(EMPTY_OUTBOX, 'failed').held).toBe(false)
  expect(withoutSend({ ...box('a'), held: true }, item('a')).held).toBe(false)
})

test('it is there again after a reload, as far as it can be read', () => {
  const full = { ...box('a'), asked: [newSend('问', [], { skill: 'plan' })], held: true }
  const boxes = withOutbox(withOutbox({}, 7, full), 8, EMPTY_OUTBOX)
  expect(readOutboxes(JSON.parse(JSON.stringify(boxes)))).toEqual({ 7: full })

  const items = [...'1234567'].map(item)
  // The item without `attachments` is dropped before the cut to five, otherwise only 1 to 4 would
  // remain. `held: 1` is no boolean and doesn't count, and the entries under `x` and `3` vanish.
  const stored = { 1: { items: [{ id: 'x', text: 'y' }, ...items], held: 1 }, x: { items }, 3: 'no' }
  expect(readOutboxes(stored)).toEqual({ 1: { ...EMPTY_OUTBOX, items: items.slice(0, 5) } })
  expect(readOutboxes(null)).toEqual({})
})
