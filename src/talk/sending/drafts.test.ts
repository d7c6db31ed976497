/*
 * Checks what becomes of a draft when time passes, the page reloads, the runner leaves, the
 * account changes or storage fails. The tests share one `draft`, write to it with `write` and read
 * back what storage yields. Each starts with an empty localStorage and runner 7 freshly signed in,
 * and the clock moves only through `reopenAfter`.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { saveForRunner } from '@/lib/runner-storage'
import { markSignedIn, markSignedOut, signOutAndForget } from '@/lib/session'
import { useComposing } from '../composer/useComposing'
import { draftIn } from './drafts'
import { EMPTY_DRAFT, withUnsent, type MessageDraft } from './message-draft'

const photo = { id: 'a', mediaType: 'IMAGE' } as const
const run = { kind: 'ACTIVITY', id: 5, summary: null } as const
const draft = draftIn('team', 501)
const write = (part: Partial<MessageDraft>) => {
  // Starts from the empty draft, so parts of an earlier write don't linger, and `write({})`
  // removes the draft.
  draft.value = { ...EMPTY_DRAFT, ...part }
}
/**
 * `dispatchEvent` returns false once a listener has prevented a cancelable event, so false means
 * that the browser would ask.
 */
const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
/** The page is closed, and opened again after so many hours. */
function reopenAfter(hours: number) {
  // The computed draft doesn't react to the clock. Signing out and in again is what makes it read
  // storage afresh.
  vi.setSystemTime(Date.now() + hours * 3_600_000)
  markSignedOut()
  markSignedIn(7)
}
const lookAtTalk = () => mount({ setup: () => (useComposing('team', 501), () => null) }).unmount()

beforeEach(() => {
  // With only Date faked, timers and promises still run by themselves.
  vi.useFakeTimers({ toFake: ['Date'] })
  localStorage.clear()
  markSignedOut()
  markSignedIn(7)
  // Vitest calls the returned function after the test.
  return () => vi.useRealTimers()
})

// The third column is what remains. `afterLeaving` keeps a reply that has a photo, but not one
// that only has a linked run.
test.each<[what: string, part: Partial<MessageDraft>, left: Partial<MessageDraft>]>([
  ['a reply', { replyTo: { id: 12 } }, {}],
  ['a question to the coach', { isQuestion: true }, {}],
  [
    'a follow-up question with a photo',
    { isQuestion: true, followUp: { id: 12, followsUp: true }, files: [photo] },
    { files: [photo] },
  ],
  ['a reply with a photo', { replyTo: { id: 12 }, files: [photo] }, { replyTo: { id: 12 }, files: [photo] }],
  ['a reply with a linked run', { replyTo: { id: 12 }, reference: run }, { reference: run }],
  ['a reply with text', { replyTo: { id: 12 }, text: '好' }, { replyTo: { id: 12 }, text: '好' }],
  [
    'a follow-up question with text, which is also a reply',
    { isQuestion: true, followUp: { id: 12 }, replyTo: { id: 13 }, text: '为什么' },
    { isQuestion: true, followUp: { id: 12 }, replyTo: { id: 13 }, text: '为什么' },
  ],
  ['a question with text', { isQuestion: true, text: '减量吗' }, { isQuestion: true, text: '减量吗' }],
])('%s survives a reload, and only what was written outlasts leaving or two hours', (_, part, left) => {
  write(part)
  reopenAfter(0.5)
  expect(draft.value).toEqual({ ...EMPTY_DRAFT, ...part })
  // Reading doesn't renew `at`, so the draft is now 2.5 hours old, beyond the one hour that
  // `readDraft` allows without text.
  reopenAfter(2)
  expect(draft.value).toEqual({ ...EMPTY_DRAFT, ...left })

  // Stored anew, the draft has no age, so whatever goes now goes because of leaving.
  write(part)
  lookAtTalk()
  expect(draft.value).toEqual({ ...EMPTY_DRAFT, ...left })
})

test('a linked run without a word is dropped after a day, also if the runner looks at it meanwhile, a text after a month', () => {
  write({ reference: run })
  reopenAfter(20)
  // `afterLeaving` returns the same object here, so `leaveDraft` writes nothing and the age keeps
  // counting: 20 + 5 = 25 hours, past the limit of 24.
  lookAtTalk()
  expect(draft.value.reference).toEqual(run)
  reopenAfter(5)
  expect(draft.value).toEqual(EMPTY_DRAFT)
  write({ text: '周日见', reference: run })
  // Text is exempt from the limits of an hour and a day; only the storage time ends it, between 29
  // and 31 days.
  reopenAfter(29 * 24)
  expect(draft.value).toMatchObject({ text: '周日见', reference: run })
  reopenAfter(2 * 24)
  expect(draft.value).toEqual(EMPTY_DRAFT)
})

test('what earlier versions stored is still there, and goes once it was sent', () => {
  saveForRunner('talk.team:501', '周日见')
  saveForRunner('talk-reference.team:501', run)
  reopenAfter(0)
  expect(draft.value).toEqual({ ...EMPTY_DRAFT, text: '周日见', reference: run })
  // The setter removes the separate reference key on each write, and an empty draft removes the
  // main key too.
  write({})
  expect(localStorage).toHaveLength(0)
})

test('other tabs see a draft change; other runners, and the same one after a sign-out, see nothing of it', () => {
  write({ text: '周日见' })
  const [key] = Object.keys(localStorage)
  const elsewhere = localStorage.getItem(key!)!.replace('周日见', '周六见')
  localStorage.setItem(key!, elsewhere)
  // A page gets no storage event for its own `setItem`, so the test sends the one that another tab
  // would cause.
  dispatchEvent(new StorageEvent('storage', { key: key! }))
  expect(draft.value.text).toBe('周六见')

  markSignedIn(8)
  expect(draft.value).toEqual(EMPTY_DRAFT)
  markSignedIn(7)
  expect(draft.value.text).toBe('周六见')
  signOutAndForget()
  markSignedIn(7)
  expect(draft.value).toEqual(EMPTY_DRAFT)
})

test('a question that another tab has begun to ask the coach goes on when this tab leaves the conversation', () => {
  write({ isQuestion: true })
  // Must come after `write`, because the setter takes the conversation out of `writtenElsewhere`
  // again.
  dispatchEvent(new StorageEvent('storage', { key: Object.keys(localStorage)[0]! }))
  lookAtTalk()
  expect(draft.value.isQuestion).toBe(true)
})

test('if the device can’t store a draft, the browser asks before it closes the page, until the draft is gone', () => {
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { setItem, getItem: () => null, removeItem() {} })
  write({ text: '周日见' })
  // The draft is still readable because `store` put it into `unstored`, which also holds the page.
  expect([draft.value.text, mayClose()]).toEqual(['周日见', false])
  write({})
  expect(mayClose()).toBe(true)
  write({ text: '周日见' })
  vi.unstubAllGlobals()
  // Storage works again, so this write succeeds and takes the draft out of `unstored`.
  write({ text: '周日见！' })
  expect(mayClose()).toBe(true)
})

/**
 * Only the empty draft takes over the question and its `followUp`; the other three keep the
 * addressee they had.
 */
const question = { text: '减量吗', isQuestion: true, followUp: { id: 12 } }
test.each<[what: string, begun: Partial<MessageDraft>, becomes: Partial<MessageDraft>]>([
  ['an empty draft is the question again', {}, question],
  [
    'a reply to a teammate stays one',
    { text: '好', replyTo: { id: 13 } },
    { text: '减量吗\n\n好', replyTo: { id: 13 } },
  ],
  ['a reply without a word stays one, too', { replyTo: { id: 13 } }, { text: '减量吗', replyTo: { id: 13 } }],
  ['a text for everybody stays one', { text: '周日见' }, { text: '减量吗\n\n周日见' }],
])('after an unsent question to the coach was taken back, %s', (_, begun, becomes) => {
  const unsent = { ...EMPTY_DRAFT, ...question }
  expect(withUnsent({ ...EMPTY_DRAFT, ...begun }, unsent)).toEqual({ ...EMPTY_DRAFT, ...becomes })
})
