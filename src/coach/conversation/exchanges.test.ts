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
  const kinds = { q: asked, a: said, c: (id: string) => newMessage('tool', id, { id }) }
  const messages = stored.map((id) => kinds[id[0] as keyof typeof kinds](id))
  const joined = joinMessages(messages, exchanges, open === null ? undefined : exchanges[open])
  expect(joined.map(({ content }) => content)).toEqual(shown)
})
