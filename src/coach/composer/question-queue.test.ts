// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { saveForRunner } from '@/lib/runner-storage'
import { markSignedIn, markSignedOut } from '@/lib/session'
import {
  afterTurn,
  EMPTY_OUTBOX,
  markSent,
  messageIdOf,
  newQueuedQuestion,
  readOutbox,
  removeArrivedFromReturned,
  requeueLostQuestions,
  returnToComposer,
  returnToQueue,
  withoutQuestion,
  type Outbox,
  type QueuedQuestion,
} from './question-queue'
import { useOutboxes } from './useOutboxes'

const asked = (id: string) => ({ id })
const item = (id: string) => ({ id: `q_${id}`, text: id, attachments: [] })
const box = (...ids: string[]): Outbox => ({ ...EMPTY_OUTBOX, items: ids.map(item) })

test('a question that doesn’t arrive returns to the queue, which keeps its order', () => {
  const [a, b] = [item('a'), item('b')]
  const away = markSent(box('a', 'b'), a)
  expect(away).toMatchObject({ items: [b], asked: [a], held: false })
  expect(returnToQueue(away, a)).toEqual({ ...box('b'), items: [{ ...a, isTried: true }, b], held: true })

  const both = markSent(away, b)
  expect(requeueLostQuestions(both, [asked(messageIdOf(b))])).toMatchObject({
    items: [a],
    asked: [],
    held: true,
  })
  expect(requeueLostQuestions(both, [asked(messageIdOf(a)), asked(messageIdOf(b))])).toEqual(EMPTY_OUTBOX)
})

test('the queue waits for the runner after an answer that failed or was stopped', () => {
  expect(
    ['completed', 'failed', 'canceled', 'cut-in'].map((how) => afterTurn(box('a'), how as never).held),
  ).toEqual([false, true, true, false])
  expect(afterTurn(EMPTY_OUTBOX, 'failed').held).toBe(false)
  expect(withoutQuestion({ ...box('a'), held: true }, item('a')).held).toBe(false)
})

test('the outbox is restored at sign-in, includes what another tab has added, and drops malformed entries', () => {
  markSignedIn(7)
  const { outboxOf, change } = useOutboxes('test')
  const question: QueuedQuestion = Object.assign(item('问'), { skill: 'plan' })
  const full = { ...box('a'), asked: [question], held: true }
  change(1, () => full)
  change(2, () => EMPTY_OUTBOX)
  markSignedOut()
  expect(outboxOf(1)).toEqual(EMPTY_OUTBOX)
  markSignedIn(7)
  expect([outboxOf(1), outboxOf(2)]).toEqual([full, EMPTY_OUTBOX])

  // Another tab adds a question, and this one hasn't noticed yet.
  saveForRunner('outbox.test.1', { id: 'test.1', kind: 'test', payload: box('a', 'b') })
  change(1, (now) => ({ ...now, items: [...now.items, item('c')] }))
  expect(outboxOf(1)).toEqual(box('a', 'b', 'c'))

  // A question that couldn't be sent returns to its queue even if that is full.
  change(3, () => markSent(box(...'123456'), item('1')))
  change(3, (now) => returnToQueue(now, item('1')))
  expect(outboxOf(3).items.map(({ text }) => text)).toEqual([...'123456'])

  expect(readOutbox({ items: [{ id: 'x', text: 'y' }, item('a')], held: 1 })).toEqual(box('a'))
  expect(readOutbox('no')).toEqual(EMPTY_OUTBOX)
})

test('a question that is sent again after a failure keeps its id, unless its words have changed', () => {
  const lost = returnToQueue(box(), item('a')).items[0]!
  const typed = returnToComposer({ ...EMPTY_OUTBOX, items: [lost] }, lost)
  expect(typed).toMatchObject({ items: [], returned: [lost] })
  expect(newQueuedQuestion(typed, { text: ' a ', attachments: [] }).id).toBe(lost.id)
  expect(newQueuedQuestion(typed, { text: 'a, please', attachments: [] }).id).not.toBe(lost.id)
  expect(markSent(typed, lost)).toMatchObject({ asked: [lost], returned: [] })
  expect(removeArrivedFromReturned(typed, [asked(messageIdOf(lost))]).returned).toEqual([])

  // A question that was never sent needn't keep its id.
  expect(returnToComposer(box('a'), item('a')).returned).toEqual([])
})
