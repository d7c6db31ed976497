/*
 * Checks in a table how `joinMessages` merges stored messages with the exchanges known to this
 * page. A row gives a title, the stored ids, the exchanges, the index of the exchange still being
 * answered or null, and the contents expected in order. Built messages carry their id as content,
 * so the expected lists can name stored ids and reply texts alike.
 */
import { expect, test } from 'vitest'
import { joinMessages, type Exchange } from './exchanges'
import { newMessage } from './records'

const said = (id: string, content = id) => newMessage('assistant', content, { id })
const asked = (id: string) => ({ ...newMessage('user', id), id })
const exchange = (id: string, reply: string | null = null, former: string[] = []): Exchange => ({
  question: asked(id),
  former,
  reply: reply === null ? null : newMessage('assistant', reply, { stopped: true }),
})

// In the row with the interrupting question, the turn of `q1` spans just index 0, so `half` is
// inserted at 1, before `q2`. The exchange of `q2` has no reply and changes nothing.
test.each<[string, string[], Exchange[], number | null, string[]]>([
  ['messages that the service has stored are shown as they are', ['q1', 'a1'], [], null, ['q1', 'a1']],
  [
    'a new question comes last while it is being answered',
    ['q1', 'a1'],
    [exchange('q2')],
    0,
    ['q1', 'a1', 'q2'],
  ],
  ['the stored part of a streaming answer is hidden', ['q1', 'a1'], [exchange('q1')], 0, ['q1']],
  [
    'the stored answer replaces the streamed one',
    ['q1', 'a1'],
    [exchange('q1', 'heard')],
    null,
    ['q1', 'a1'],
  ],
  ['a stopped answer keeps what was said', ['q1'], [exchange('q1', 'half')], null, ['q1', 'half']],
  [
    'a stopped answer stays before the question that interrupted it',
    ['q1', 'q2', 'a2'],
    [exchange('q1', 'half'), exchange('q2')],
    null,
    ['q1', 'half', 'q2', 'a2'],
  ],
  ['an answer that is only a card stays', ['q1', 'card'], [exchange('q1')], null, ['q1', 'card']],
  ['asking again hides the earlier answer', ['q1', 'a1'], [exchange('q1', null, ['a1'])], 0, ['q1']],
  [
    'after asking again, a stopped answer replaces the earlier one',
    ['q1', 'a1'],
    [exchange('q1', 'new', ['a1'])],
    null,
    ['q1', 'new'],
  ],
])('the messages of a conversation: %s', (_case, stored, exchanges, open, shown) => {
  // The first letter of an id picks the role, so `card` becomes a tool message.
  const kinds = { q: asked, a: said, c: (id: string) => newMessage('tool', id, { id }) }
  const messages = stored.map((id) => kinds[id[0] as keyof typeof kinds](id))
  // `joinMessages` compares `open` by identity, so the very object from the row is passed.
  const joined = joinMessages(messages, exchanges, open === null ? undefined : exchanges[open])
  expect(joined.map(({ content }) => content)).toEqual(shown)
})
