/*
 * Runs the outbox against a fake service held in memory and checks what becomes of entries after a
 * loss, a refusal, an expired login or a restart. The tests set `answers`, which `delivery` reads
 * at each call, and `stored` collects what reached the service. Three kinds share that delivery
 * and differ in what a refusal does, so a spy on `delivery.send` affects them all: a kind copies
 * the object only when it is loaded. `beforeEach` resets the shared variables and signs runner 7
 * in again before each test.
 */
import { mount } from '@vue/test-utils'
import { toast as toasts } from 'vue-sonner'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ApiEnvelope } from '../requests/envelope'
import { AuthExpiredError } from '../requests/http'
import { RequestError } from '../requests/request-error'
import { removeExpiredSavedValues } from '../runner-storage'
import { markSignedIn, markSignedOut, runnerId, signOutAndForget } from '../session'
import { markToastHostReady } from '../toast'
import { refreshOutboxEntries } from './entries'
import { defineOutboxKind, outbox, useOutboxDelivery, type OutboxDelivery, type OutboxKind } from '.'

/** The notes that the service has stored, and what becomes of its answers */
let stored: string[]
let answers: 'arrive' | 'are lost' | 'are refusals' | 'say that the login has expired'
const done: ApiEnvelope<null> = { code: 200, data: null }
const onArrived = vi.fn<(answer: null, text: string) => void>()
const delivery: OutboxDelivery<string, null> = {
  async send(text) {
    if (answers === 'say that the login has expired') {
      // Signing out first makes `runnerId` null, so the outbox can't write the entry again after
      // this failure. What was saved before the attempt remains, with `lost` set.
      markSignedOut()
      throw new AuthExpiredError()
    }
    if (answers === 'are refusals') return { code: 400, msg: '太长了', data: null }
    // Stored before the answer is lost: the sender can't tell that the note arrived, and only
    // `findSent` can find out.
    stored.push(text)
    if (answers === 'are lost') throw new RequestError('network')
    return done
  },
  async findSent(sent) {
    if (answers === 'are lost') throw new RequestError('network')
    return stored.includes(sent) ? done : null
  },
  onArrived,
  failed: '没存上',
}
const notes = defineOutboxKind('note', async () => delivery)
/** Entries that the runner couldn't correct after a refusal */
const presses = defineOutboxKind('press', async () => ({ ...delivery, endsRefused: true }))
let looksAtLetters: boolean
/** Entries to which a notice can lead the runner */
const letters = defineOutboxKind('letter', async () => ({
  ...delivery,
  // `isOpen` reads the variable at each call, so a test can let the runner look away between two
  // entries.
  placeOf: (text: string) => ({ id: text, isOpen: () => looksAtLetters, open() {} }),
}))
const waiting = outbox.waiting(notes)
const textsWaiting = () => waiting.value.map(({ payload }) => payload)
/**
 * Mounting stands for the start of a page: `useOutboxDelivery` delivers each kind at once and
 * collects the entries that were refused earlier.
 */
const openPage = (kinds = [notes, presses, letters]) =>
  mount({ setup: () => (useOutboxDelivery(kinds as unknown as OutboxKind<never>[]), () => null) })

markToastHostReady()
beforeEach(() => {
  stored = []
  answers = 'arrive'
  looksAtLetters = false
  onArrived.mockClear()
  markSignedOut()
  markSignedIn(7)
  refreshOutboxEntries()
})

test('entries without an answer are sent by the next page, but only if they haven’t arrived yet', async () => {
  answers = 'are lost'
  expect(await outbox.add(notes, 'first')).toMatchObject({ state: 'waiting' })
  // The queue now begins with 'first', whose `findSent` throws as well. That ends the round, so
  // 'second' isn't tried yet, and `stored` holds only 'first'.
  expect(await outbox.add(notes, 'second')).toMatchObject({ state: 'waiting' })
  expect(textsWaiting()).toEqual(['first', 'second'])
  // The session expires, and the runner signs in again.
  markSignedOut()
  expect(textsWaiting()).toEqual([])
  markSignedIn(7)

  answers = 'arrive'
  openPage()
  // Both pages want to deliver the same notes. They take turns by the lock of runner and kind, and
  // the second reads the entries again in its turn, so nothing is sent twice. 'first' is found by
  // `findSent`, 'second' is really sent, and both reach `onArrived`.
  openPage()
  await expect.poll(() => onArrived.mock.calls.map(([, text]) => text)).toEqual(['first', 'second'])
  expect(stored).toEqual(['first', 'second'])
  expect(textsWaiting()).toEqual([])
})

test('a refused entry stays until the runner takes it back, and isn’t sent again by itself', async () => {
  answers = 'are refusals'
  const { state, id, problem } = await outbox.add(notes, 'long')
  expect([state, problem]).toEqual(['refused', '太长了'])
  answers = 'arrive'
  // This delivery passes over 'long', because entries with a `problem` aren't queued.
  expect(await outbox.add(notes, 'short')).toMatchObject({ state: 'arrived' })
  expect(stored).toEqual(['short'])
  expect(await outbox.take(notes, id)).toMatchObject({ payload: 'long', lost: null })
  expect(await outbox.take(notes, id)).toBeUndefined()
})

test('if the session has expired, an entry counts as waiting, and is sent after the next sign-in', async () => {
  answers = 'say that the login has expired'
  const page = openPage()
  // `add` looks the entry up under the runner it began with. With the current `runnerId`, which is
  // null by now, it would miss the entry and report 'arrived'.
  expect(await outbox.add(presses, 'not coming')).toMatchObject({ state: 'waiting' })
  expect(runnerId.value).toBeNull()
  // Otherwise this page's watcher on `runnerId` would deliver at the next sign-in, and the test
  // wouldn't show that a new page does it.
  page.unmount()

  answers = 'arrive'
  markSignedIn(7)
  openPage()
  await expect.poll(() => stored).toEqual(['not coming'])
})

test('a refused entry that the runner couldn’t correct is reported to the caller and removed', async () => {
  answers = 'are refusals'
  // The entry is gone when `add` looks for it, so the reason can only come from `firstAttempts`.
  expect(await outbox.add(presses, 'not coming')).toMatchObject({ state: 'refused', problem: '太长了' })
  expect(outbox.hasUnsentWork()).toBe(false)
})

const withStatus = (status: number, body?: unknown) =>
  new RequestError('refused', `http-${status}`, { status, body })

test.each([
  ['the service fails', withStatus(500)],
  ['there are too many requests', withStatus(429)],
  ['a firewall answers 403 to every attempt', withStatus(403)],
  ['a proxy answers 404', withStatus(404)],
])(
  'if %s, an entry that a refusal would remove stays for the next page, and doesn’t hold up the others',
  async (_, failure) => {
    // Kept before the spy replaces it, so that the mock can still pass other texts to the real
    // fake.
    const { send } = delivery
    const sending = vi.spyOn(delivery, 'send').mockImplementation(async (text, at) => {
      if (text === 'a') throw failure
      return send(text, at)
    })
    expect(await outbox.add(presses, 'a')).toMatchObject({ state: 'waiting', problem: '' })
    // This round tries 'a' again before 'b'. The failure doesn't end the round, so 'b' arrives
    // first and `stored` ends as 'b', 'a'.
    expect(await outbox.add(presses, 'b')).toMatchObject({ state: 'arrived' })
    sending.mockRestore()
    openPage()
    await expect.poll(() => stored).toEqual(['b', 'a'])
  },
)

test.each([
  ['the service gives its reason with the status 403', withStatus(403, { msg: 'permission-denied' })],
  ['the entry is too large for a proxy', withStatus(413)],
])('an entry isn’t sent again if %s', async (_, failure) => {
  // Rejects every call, because a 403 is followed by a second attempt within the same delivery.
  vi.spyOn(delivery, 'send').mockRejectedValue(failure)
  expect(await outbox.add(presses, 'a')).toMatchObject({ state: 'refused' })
  expect(outbox.hasUnsentWork()).toBe(false)
})

test('what waits for a network is sent again if the service fails at first', async () => {
  answers = 'are lost'
  await outbox.add(notes, 'strength')
  // As if the lost note had never arrived: `findSent` returns null, and the entry has to be sent
  // again.
  stored = []
  answers = 'arrive'
  const failure = new RequestError('refused', 'http-500', { status: 500 })
  const sending = vi.spyOn(delivery, 'send').mockRejectedValueOnce(failure)
  openPage()
  await expect.poll(() => sending.mock.calls).toHaveLength(1)
  await expect.poll(() => waiting.value).toMatchObject([{ payload: 'strength' }])
  // A new page delivers at once, whereas the first one tries again only after its pause of 10
  // seconds.
  openPage()
  await expect.poll(() => stored).toEqual(['strength'])
})

// The number is how many calls of `send` one page makes for the two entries: one each, but two
// each after a 403, which is repeated for a new token. The list names what the next page still
// sends.
test.each([
  [
    'if the service fails, everything that waited for a network is sent later',
    withStatus(500),
    2,
    ['letter', 'log'],
  ],
  [
    'if the requests reach a proxy too slowly, everything that waited for a network is sent later',
    withStatus(408),
    2,
    ['letter', 'log'],
  ],
  [
    'if a firewall refuses what waited for a network, an entry to which a notice can lead waits for the runner',
    withStatus(403, '<html>'),
    4,
    ['log'],
  ],
])('%s', async (_, failure, attempts, sentLater) => {
  answers = 'are lost'
  await outbox.add(letters, 'letter')
  await outbox.add(notes, 'log')
  answers = 'arrive'
  stored = []
  const sending = vi.spyOn(delivery, 'send').mockRejectedValue(failure)
  openPage()
  await expect.poll(() => sending.mock.calls).toHaveLength(attempts)
  sending.mockRestore()
  openPage()
  // Sorted, because each kind has its own queue and their order among each other isn't fixed.
  await expect.poll(() => [...stored].sort()).toEqual(sentLater)
  const left = outbox.waiting(letters).value.map(({ problem }) => problem)
  expect(left).toEqual(sentLater.includes('letter') ? [] : ['没存上'])
})

test('a notice leads to a refused letter unless the runner sees it, and once more at the next start, even if a delivery is stuck', async () => {
  const noticed: unknown[] = []
  vi.spyOn(toasts, 'error').mockImplementation((_, options) => noticed.push(options!.id))
  const restart = () => {
    markSignedOut()
    markSignedIn(7)
    openPage([letters])
  }
  answers = 'are refusals'
  await outbox.add(letters, 'first')
  await expect.poll(() => noticed).toEqual(['first'])
  // While its place is open, a refusal shows no toast, so 'second' is first noticed after the
  // restart.
  looksAtLetters = true
  await outbox.add(letters, 'second')
  looksAtLetters = false

  let arrive = () => {}
  const arrival = new Promise<typeof done>((resolve) => (arrive = () => resolve(done)))
  // The answer stays open until `arrive` is called, so 'stuck' keeps the turn of its kind. Notices
  // must not wait for that turn.
  const sending = vi.spyOn(delivery, 'send').mockReturnValue(arrival)
  const stuck = outbox.add(letters, 'stuck')
  restart()
  await expect.poll(() => noticed).toEqual(['first', 'first', 'second'])
  arrive()
  await stuck
  sending.mockRestore()

  // 'first' and 'second' are marked with `wasShownAgain` by now, so the next restart repeats only
  // 'third'.
  await outbox.add(letters, 'third')
  restart()
  await expect.poll(() => noticed).toEqual(['first', 'first', 'second', 'third', 'third'])
})

test('on a full device, the browser asks before it closes the page if a letter would be lost, but not because its notice was shown again', async () => {
  const notice = vi.spyOn(toasts, 'error')
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  answers = 'are refusals'
  await outbox.add(letters, 'stored')
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  // The spread copies the saved entries, which are own properties of the storage, but not its
  // methods. `getItem` is bound because it works only on the real storage object.
  vi.stubGlobal('localStorage', {
    ...localStorage,
    getItem: localStorage.getItem.bind(localStorage),
    setItem,
  })
  openPage([letters])
  await expect.poll(() => notice.mock.calls).toHaveLength(2)
  // `dispatchEvent` returns false once a listener has called `preventDefault`, which is how a page
  // asks before it closes. Here only the mark of the repeated notice couldn't be saved.
  expect(mayClose()).toBe(true)
  await outbox.add(letters, 'only in memory')
  expect(mayClose()).toBe(false)
})

test('if the service fails, a sender who sees the letter decides whether it is sent again; otherwise, it is sent later', async () => {
  // One failure for each `add`: 'seen' is left to the runner after the first, so the second round
  // sends only 'left'.
  vi.spyOn(delivery, 'send').mockRejectedValueOnce(withStatus(500)).mockRejectedValueOnce(withStatus(500))
  looksAtLetters = true
  expect(await outbox.add(letters, 'seen')).toMatchObject({ state: 'refused' })
  looksAtLetters = false
  expect(await outbox.add(letters, 'left')).toMatchObject({ state: 'waiting' })
  openPage()
  await expect.poll(() => stored).toEqual(['left'])
})

test('an entry that is refused because the CSRF token is old is sent again at once', async () => {
  vi.spyOn(delivery, 'send').mockRejectedValueOnce(new RequestError('refused', 'http-403', { status: 403 }))
  expect(await outbox.add(presses, 'a')).toMatchObject({ state: 'arrived' })
  expect(stored).toEqual(['a'])
})

test('a log that waits for a network is still sent after eleven months', async () => {
  // Only the date is faked. `expect.poll` and the outbox need timers that really run.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  answers = 'are lost'
  await outbox.add(notes, 'strength')
  // 330 days are within the 365 that sent entries are kept, but far beyond the 30 for drafts.
  vi.setSystemTime(Date.now() + 330 * 86_400_000)
  answers = 'arrive'
  stored = []
  removeExpiredSavedValues()
  openPage()
  await expect.poll(() => stored).toEqual(['strength'])
})

test('a held entry can be taken back, and is sent at once when the page is left', async () => {
  openPage()
  outbox.hold(notes, 'later', 60_000, 'a')
  outbox.hold(notes, 'never', 60_000, 'b')
  expect(await outbox.take(notes, 'b')).toMatchObject({ payload: 'never' })
  expect(stored).toEqual([])
  // The minute isn't over, so only this event can send 'later'. It uses the delivery that `hold`
  // loaded in advance.
  dispatchEvent(new Event('pagehide'))
  await expect.poll(textsWaiting).toEqual([])
  expect(stored).toEqual(['later'])

  // After a reload, the next page sends what was held.
  outbox.hold(notes, 'soon', 100, 'c')
  // The time in `heldUntil` is saved with the entry, so the new page can set its own timer for
  // what is left of the 100 ms.
  markSignedOut()
  markSignedIn(7)
  openPage()
  await expect.poll(() => stored).toEqual(['later', 'soon'])
})

test('signing out removes the runner’s entries from the device', async () => {
  answers = 'are lost'
  await outbox.add(notes, 'mine')
  expect(outbox.hasUnsentWork()).toBe(true)
  signOutAndForget()
  // The same runner again, because entries are read per runner: another one wouldn't see them even
  // if they were still saved.
  markSignedIn(7)
  refreshOutboxEntries()
  expect(outbox.hasUnsentWork()).toBe(false)
  expect(Object.keys(localStorage).filter((key) => key.includes('outbox'))).toEqual([])
})
