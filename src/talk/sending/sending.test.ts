/*
 * Sends messages through the outbox to a service that exists only in memory. `network` decides
 * whether that service answers, stores a message but loses the answer, or can't be reached.
 * `openPage` mounts delivery and conversation anew, which makes the outbox try again, and replaces
 * `sending`. The tests then compare what has arrived, from `bodies`, with what is still unsent,
 * from `waiting`.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { useOutboxDelivery } from '@/lib/outbox'
import { refreshOutboxEntries } from '@/lib/outbox/entries'
import { readStoredFile } from '@/lib/outbox/files'
import type { OutboxKind } from '@/lib/outbox/kinds'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { RequestError } from '@/lib/requests/request-error'
import { markSignedIn, markSignedOut, signOutAndForget } from '@/lib/session'
import { defineMessageOutbox } from './talks'
import { useMessageSending, type MessageSending } from './useMessageSending'

interface Message {
  id: number
  clientRequestId: string
  createdAt: string
}

/** What the service has stored, by `clientRequestId` */
let stored: Map<string, Message & { body?: unknown }>
let uploads: number
/**
 * Lost answers concern `post` alone: the message is stored before the error is thrown, while
 * uploads are still answered.
 */
let network: 'good' | 'answers are lost' | 'gone'
/**
 * Uploads wait for this. `beforeEach` doesn't reset it, so a test that replaces it has to resolve
 * it, or later uploads would hang.
 */
let film: Promise<void> = Promise.resolve()
const done = <T>(data: T): ApiEnvelope<T> => ({ code: 200, data })

const talk = defineMessageOutbox<Message>('test-talk', async () => ({
  async upload() {
    await film
    if (network === 'gone') throw new RequestError('network')
    uploads += 1
    return done({ id: uploads })
  },
  async post(_talkId, body) {
    if (network === 'gone') throw new RequestError('network')
    // A refusal is an answer with another code, not a thrown error, and nothing is stored.
    if (body.body === '广告') return { code: 400, msg: '不能发广告', data: null as never }
    const clientRequestId = String(body.clientRequestId)
    // Ids grow in the order of arrival, on which the paging in `readBefore` relies.
    const message = { id: stored.size + 1, clientRequestId, createdAt: new Date().toISOString() }
    // A message sent again under the same id replaces its entry, so `bodies` still lists it once.
    stored.set(clientRequestId, { ...message, body: body.body })
    if (network === 'answers are lost') throw new RequestError('network')
    return done(message)
  },
  // One message per page, so that older ones are only found by reading on
  readBefore: async (_talkId, id) =>
    done({ messages: [...stored.values()].filter((one) => one.id < id).slice(-1) }),
  onArrived: () => {},
  pageOf: (talkId) => `friends/${talkId}`,
  open: () => {},
  failed: '没发出去',
}))

let sending: MessageSending
/** The messages that the conversation has loaded */
const read = shallowRef<{ clientRequestId: string }[]>([])
const openPage = () =>
  mount({
    setup() {
      // Without this registration nothing would deliver the messages, as no shell is mounted here.
      useOutboxDelivery(talk.kinds as unknown as OutboxKind<never>[])
      // Passed as a function, so a test can change `read` without mounting the page again.
      sending = useMessageSending(talk, 'team', 501, () => read.value)
      return () => null
    },
  })
const text = (body: string) => ({ kind: 'TEXT' as const, fields: { body } })
const picture = { file: new File(['x'], '鞋.jpg', { type: 'image/jpeg' }), mediaType: 'IMAGE' as const }
const bodies = () => [...stored.values()].map(({ body }) => body)
const waiting = () => sending.unsent.value.map(({ message }) => message.body)

beforeEach(() => {
  stored = new Map()
  uploads = 0
  read.value = []
  network = 'good'
  markSignedOut()
  markSignedIn(7)
  refreshOutboxEntries()
  openPage()
})

test('a message whose answer was lost is sent again with the same id, and its picture isn’t uploaded twice', async () => {
  network = 'answers are lost'
  await sending.send({ ...text('看鞋'), files: [picture] })
  // A lost answer isn't a refusal: the message stays pending and has no problem to show.
  expect(sending.unsent.value[0]).toMatchObject({
    isFailed: false,
    message: { pending: true, attachments: [{ fileName: '鞋.jpg' }] },
  })
  network = 'good'
  openPage()
  await expect.poll(waiting).toEqual([])
  // The second attempt finds the picture's attachment id in the `uploaded` map, which outlasts the
  // mounting of a new page, so the count stays at 1.
  expect([bodies(), uploads]).toEqual([['看鞋'], 1])
})

test('a message that the conversation loads before its sending is confirmed appears only once', async () => {
  network = 'answers are lost'
  await sending.send(text('到了'))
  expect(waiting()).toEqual(['到了'])
  // The conversation now has the message under its `clientRequestId`, which hides the unsent row
  // although no answer has confirmed the sending.
  read.value = [...stored.keys()].map((clientRequestId) => ({ clientRequestId }))
  expect(waiting()).toEqual([])
})

test('a text doesn’t wait for a file that is still uploading', async () => {
  let arrive = () => {}
  // The executor runs at once, so `arrive` is already the real resolver on the next line.
  film = new Promise((resolve) => (arrive = resolve))
  // Not awaited here, since it can't finish before `arrive` is called.
  const film$ = sending.send({ kind: 'MEDIA', fields: { body: '全程' }, files: [picture] })
  await sending.send(text('在传了'))
  // Messages with files go through the separate `-files` queue, so the later text overtakes the
  // film.
  expect([bodies(), waiting()]).toEqual([['在传了'], ['全程']])
  arrive()
  await film$
  expect(bodies()).toEqual(['在传了', '全程'])
})

test('if a message’s picture can’t be stored, the browser asks before it closes the page, until the message has arrived', async () => {
  network = 'gone'
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const sent = sending.send({ ...text('看鞋'), files: [picture, picture] })
  // Checked before the sending has settled, and again afterwards: the page has to be held
  // throughout.
  expect([mayClose(), waiting()]).toEqual([false, ['看鞋']])
  await sent
  expect([mayClose(), waiting()]).toEqual([false, ['看鞋']])
  network = 'good'
  openPage()
  await expect.poll(mayClose).toBe(true)
  expect(bodies()).toEqual(['看鞋'])
})

test('a refused message stays with its reason until the runner takes it back to change it', async () => {
  const replyTo = { id: 12 }
  await sending.send({
    ...text('广告'),
    files: [picture],
    draft: { text: '广告', mentions: { 周遥: 3 }, replyTo },
  })
  const [refused] = sending.unsent.value
  expect(refused).toMatchObject({ isFailed: true, problem: '不能发广告', message: { failed: true } })
  // Written after the refusal. `takeBack` has to put the refused text above it, not overwrite it.
  sending.draft.value = { ...sending.draft.value, text: '不好意思' }
  await sending.takeBack(refused!.clientRequestId)
  expect(waiting()).toEqual([])
  const { files, ...draft } = sending.draft.value
  expect(draft).toMatchObject({ text: '广告\n\n不好意思', mentions: { 周遥: 3 }, replyTo })
  // The picture has to remain on the device under its id, or the restored draft would point to
  // nothing.
  expect((await readStoredFile(files[0]!.id))?.name).toBe('鞋.jpg')
})

test('a message that has waited for over an hour is only sent if the runner retries; one that had arrived isn’t sent again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  network = 'answers are lost'
  await sending.send(text('到了'))
  const [arrived] = stored.values()
  // The service gives one message per page, so `findArrived` first meets this one, with id 2, and
  // must read on before it to find id 1.
  stored.set('a mate’s', { ...arrived!, id: 2, clientRequestId: '', body: '我也到了' })
  network = 'gone'
  await sending.send(text('今晚一起跑吗'))
  // 61 minutes is just over the 60 after which `isSentAutomatically` says no.
  vi.setSystemTime(Date.now() + 61 * 60_000)
  network = 'good'
  openPage()
  expect(sending.pendingLabel(sending.unsent.value.at(-1)!.clientRequestId)).toBe('还没发出去')
  // The search finds 到了 and confirms it without posting. For the other message it reads back to an
  // empty page and then refuses.
  await expect.poll(waiting).toEqual(['今晚一起跑吗'])
  const [late] = sending.unsent.value
  expect(late).toMatchObject({ isFailed: true, problem: '当时没发出去，还要发吗？' })
  expect(bodies()).toEqual(['到了', '我也到了'])

  network = 'gone'
  await sending.retry(late!.clientRequestId)
  // The retry started a new hour. Counted from the first attempt it would be 120 minutes, and the
  // message would be refused again.
  vi.setSystemTime(Date.now() + 59 * 60_000)
  network = 'good'
  openPage()
  await expect.poll(waiting).toEqual([])
  expect(bodies()).toEqual(['到了', '我也到了', '今晚一起跑吗'])
  vi.useRealTimers()
})

test('a waiting message isn’t sent once somebody else has signed in', async () => {
  network = 'gone'
  await sending.send(text('我的'))
  expect(waiting()).toEqual(['我的'])
  signOutAndForget()
  // The network is back before runner 8 signs in, so a message left over from runner 7 could
  // really go out and would show up in `bodies`.
  network = 'good'
  markSignedIn(8)
  refreshOutboxEntries()
  openPage()
  expect(waiting()).toEqual([])
  expect(bodies()).toEqual([])
})
