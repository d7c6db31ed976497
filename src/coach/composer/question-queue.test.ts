// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { saveForRunner } from '@/lib/runner-storage'
import { markSignedIn, markSignedOut } from '@/lib/session'
import {
  afterTurn,
  cameBack,
  EMPTY_OUTBOX,
  leaving,
  messageIdOf,
  newSend,
  readOutbox,
  settleAsked,
  settleReturned,
  takenBack,
  withoutSend,
  type Outbox,
  type Send,
} from './question-queue'
import { useOutboxes } from './useQuestionQueues'

const asked = (id: string) => ({ id })
const item = (id: string) => ({ id: `q_${id}`, text: id, attachments: [] })
const box = (...ids: string[]): Outbox => ({ ...EMPTY_OUTBOX, items: ids.map(item) })

test('what was typed is always somewhere', () => {
  const [a, b] = [item('a'), item('b')]
  const away = leaving(box('a', 'b'), a)
  expect(away).toMatchObject({ items: [b], asked: [a], held: false })
  expect(cameBack(away, a)).toEqual({ ...box('b'), items: [{ ...a, isTried: true }, b], held: true })

  const both = leaving(away, b)
  expect(settleAsked(both, [asked(messageIdOf(b))])).toMatchObject({ items: [a], asked: [], held: true })
  expect(settleAsked(both, [asked(messageIdOf(a)), asked(messageIdOf(b))])).toEqual(EMPTY_OUTBOX)
})

test('a queue waits for the runner after whatever went wrong', () => {
  expect(
    ['completed', 'failed', 'canceled', 'cut-in'].map((how) => afterTurn(box('a'), how as never).held),
  ).toEqual([false, true, true, false])
  expect(afterTurn(EMPTY_OUTBOX, 'failed').held).toBe(false)
  expect(withoutSend({ ...box('a'), held: true }, item('a')).held).toBe(false)
})

test('it is there again after a reload, as far as it can be read, with what another tab has added', () => {
  markSignedIn(7)
  const { outboxOf, change } = useOutboxes('test')
  const question: Send = Object.assign(item('问'), { skill: 'plan' })
  const full = { ...box('a'), asked: [question], held: true }
  change(1, () => full)
  change(2, () => EMPTY_OUTBOX)
  markSignedOut()
  expect(outboxOf(1)).toEqual(EMPTY_OUTBOX)
  markSignedIn(7)
  expect([outboxOf(1), outboxOf(2)]).toEqual([full, EMPTY_OUTBOX])

  // This one hasn't heard of it yet.
  saveForRunner('outbox.test.1', { id: 'test.1', kind: 'test', payload: box('a', 'b') })
  change(1, (now) => ({ ...now, items: [...now.items, item('c')] }))
  expect(outboxOf(1)).toEqual(box('a', 'b', 'c'))

  // A question that couldn't be sent comes back to five that wait.
  change(3, () => leaving(box(...'123456'), item('1')))
  change(3, (now) => cameBack(now, item('1')))
  expect(outboxOf(3).items.map(({ text }) => text)).toEqual([...'123456'])

  expect(readOutbox({ items: [{ id: 'x', text: 'y' }, item('a')], held: 1 })).toEqual(box('a'))
  expect(readOutbox('no')).toEqual(EMPTY_OUTBOX)
})

test('whatever is sent once more after a lost answer is the same message', () => {
  const lost = cameBack(box(), item('a')).items[0]!
  const typed = takenBack({ ...EMPTY_OUTBOX, items: [lost] }, lost)
  expect(typed).toMatchObject({ items: [], returned: [lost] })
  expect(newSend(typed, { text: ' a ', attachments: [] }).id).toBe(lost.id)
  expect(newSend(typed, { text: 'a, please', attachments: [] }).id).not.toBe(lost.id)
  expect(leaving(typed, lost)).toMatchObject({ asked: [lost], returned: [] })
  expect(settleReturned(typed, [asked(messageIdOf(lost))]).returned).toEqual([])

  // What only waited has never left.
  expect(takenBack(box('a'), item('a')).returned).toEqual([])
})
