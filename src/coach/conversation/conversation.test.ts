/*
 * Runs the coach page's logic against a sample service and checks that questions aren't lost,
 * doubled or moved to the wrong conversation when answers break off, requests fail, or the runner
 * changes. Each test starts with `openCoach`, steers the service with posts to `/sample/...`, and
 * compares what the page shows with `asked`, the bodies of the chat requests. Several steps must
 * happen before a delayed reply arrives, so the order of calls and the missing `await`s matter.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, watch } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { chatApi } from '@/lib/api/coach'
import type { ChatTurnRequest } from '@/lib/api/coach-stream'
import { chatStream } from '@/lib/coach/stream'
import { post } from '@/lib/requests/requests'
import { markSignedIn, markSignedOut, signOutAndForget } from '@/lib/session'
import { useQuestionPictures } from '@/coach/composer/useQuestionPictures'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { selectedChatId, useConversationChanges, useConversations } from './conversations'
import { useMessageFeedback } from './feedback'
import { newMessage } from './records'
import { useCoachTurns } from './turns'
import { useAiChat, type AiChat } from './useAiChat'

/** Runs the coach page's logic without its template, with the first conversation selected. */
async function openCoach({ pace = 0.05 } = {}) {
  await startService()
  await post('/sample/coach', { pace, mayRead: true })
  const runner = await signPageInAs('runner')
  useAiConsent().setAiConsentUser(runner)

  const asked: { message: { id: string; content: string } }[] = []
  // Notes the chat requests in order, resumed and repeated ones too, so that the length tells
  // whether anything was sent, and the ids whether an attempt kept its message id.
  watchRequests((line, { body }) => {
    if (line.endsWith('/chat-stream')) asked.push(JSON.parse(String(body)))
  })
  let chat!: AiChat
  let list!: ReturnType<typeof useConversations>
  let changes!: ReturnType<typeof useConversationChanges>
  let feedback!: ReturnType<typeof useMessageFeedback>
  // The composables run inside `setup`, because their watchers and event listeners bind to a
  // component. Mounting fills the four variables before the next lines read them.
  const page = defineComponent({
    setup() {
      chat = useAiChat(selectedChatId, { composer: 'page' })
      list = useConversations()
      changes = useConversationChanges()
      feedback = useMessageFeedback(() => selectedChatId.value)
      return () => null
    },
  })
  mount(page)
  await expect.poll(() => list.entries.value?.length).toBeGreaterThan(1)
  const [first, second] = list.entries.value!.map(({ id }) => id) as [number, number]
  const select = async (id: number) => {
    selectedChatId.value = id
    await expect.poll(() => chat.chat.value?.id).toBe(id)
  }
  await select(first)
  return { chat, list, changes, feedback, asked, first, second, select, runner }
}

const isStreaming = (chat: AiChat) => chat.streaming.value !== null
const speaking = (chat: AiChat) =>
  expect.poll(() => chat.streaming.value?.content.length ?? 0, { interval: 2 }).toBeGreaterThan(3)
const answered = (chat: AiChat) => expect.poll(() => isStreaming(chat), { interval: 5 }).toBe(false)
const questions = (chat: AiChat) =>
  chat.messages.value.flatMap(({ role, content }) => (role === 'user' ? content : []))
const waiting = (chat: AiChat) => chat.queue.value.items.map(({ text }) => text)

test('a finished answer joins the messages without a gap, and the earlier messages stay the same objects', async () => {
  const { chat, list, first } = await openCoach({ pace: 0.3 })
  const before = [...chat.messages.value]
  chat.text.value = '现在能跑多快'
  await expect(chat.send()).resolves.toBe(true)
  expect(chat.text.value).toBe('')
  await speaking(chat)

  // While an answer streams, `messages` must stay one and the same array, so the set ends with one
  // entry. A gap is a moment without a streaming turn while the question is still the last
  // message: the answer would vanish briefly.
  const lists = new Set<unknown>()
  const gaps: unknown[] = []
  const stop = watch(
    [chat.streaming, chat.messages],
    ([turn, messages]) => {
      if (turn) lists.add(messages)
      if (!turn && messages.at(-1)?.role === 'user') gaps.push(messages)
    },
    { immediate: true },
  )
  await answered(chat)
  stop()
  expect([lists.size, gaps.length]).toEqual([1, 0])
  before.forEach((message, at) => expect(chat.messages.value[at]).toBe(message))
  expect(chat.messages.value.at(-1)).toMatchObject({ role: 'assistant', id: expect.any(String) })

  // A new conversation is given a title.
  selectedChatId.value = null
  await chat.send('组间歇多久')
  expect(selectedChatId.value).not.toBe(first)
  await answered(chat)
  const head = () => list.entries.value?.find(({ id }) => id === selectedChatId.value)
  await expect.poll(() => head()?.titleSource).toBe('AUTO_GENERATED')
  expect(chat.chat.value?.title).toBe(head()?.title)
  await signPageOut()
})

test('an answer that breaks off is resumed, and its text never gets shorter meanwhile', async () => {
  const { chat, asked, first } = await openCoach({ pace: 0.02 })
  const path = `/langchain/conversations/${first}/chat-stream`
  await post('/sample/cut', { path, after: 3000, times: 1 })
  const lengths: number[] = []
  watch(chat.streaming, (turn) => turn && lengths.push(turn.content.length))
  await chat.send('现在能跑多快')
  await answered(chat)
  // Two requests with one id: the question, whose answer was cut off once, and the resumption,
  // which mustn't count as a new message.
  expect(asked.map(({ message }) => message.id)).toEqual([asked[0]!.message.id, asked[0]!.message.id])
  // After the break, `listen` builds a new turn, and `keepEarlierText` must keep the shown text
  // from shrinking. The comparison function is needed, because `sort` would otherwise order
  // numbers as strings, 10 before 9.
  expect(lengths).toEqual([...lengths].sort((one, other) => one - other))
  expect(questions(chat).filter((text) => text === '现在能跑多快')).toHaveLength(1)
  await signPageOut()
})

test('pictures pasted during an upload are uploaded after it, and stay in the conversation where they were pasted', async () => {
  const { chat, first, second, select } = await openCoach()
  const pictures = useQuestionPictures(chat)
  const paste = (...names: string[]) =>
    pictures.add(names.map((name) => new File(['x'], `${name}.gif`, { type: 'image/gif' })))
  // Six pictures for four places: the first paste takes one, the second fills the other three and
  // loses its last picture, and the third finds no room. None of them is awaited before the other
  // conversation is opened.
  const pasted = [paste('鞋'), paste('膝盖', '手表', '水壶', '多余'), paste('也多余')]
  await select(second)
  await Promise.all(pasted)
  const namesIn = (id: number) =>
    useCoachTurns()
      .outboxOf(id)
      .images.map(({ fileName }) => fileName)
  expect(namesIn(first)).toEqual(['鞋.gif', '膝盖.gif', '手表.gif', '水壶.gif'])
  expect(namesIn(second)).toEqual([])
  const told = () => [pictures.problem.value, pictures.isUploading.value]
  expect(told()).toEqual(['', false])
  // The problem belongs to the conversation of the paste, so it appears only on return. It speaks
  // of 1 picture although two pastes lost one each: the count isn't added up.
  await select(first)
  expect(told()).toEqual(['最多发 4 张图，已略过 1 张', false])
  pictures.clearProblem()
  expect(told()).toEqual(['', false])
  await signPageOut()
})

test('a question doesn’t wait for one that is still on its way to another conversation', async () => {
  const { chat, asked, first, second, select } = await openCoach()
  await post('/sample/delay', { path: `/langchain/conversations/${first}/chat-stream`, ms: 3000 })
  chat.text.value = '组间歇多久'
  const slow = chat.ask()
  await expect.poll(() => chat.text.value).toBe('')
  await select(second)
  chat.text.value = '跑前吃什么'
  await chat.ask()
  expect(asked.map(({ message }) => message.content)).toEqual(['组间歇多久', '跑前吃什么'])
  await slow
  expect([chat.text.value, questions(chat).at(-1)]).toEqual(['', '跑前吃什么'])
  await answered(chat)
  await signPageOut()
})

test('a question that can’t be sent is kept, even if the runner opens another conversation or somebody else signs in', async () => {
  const { chat, first, second, select, runner } = await openCoach()
  await post('/sample/refuse', { path: '*/chat-stream', status: 500 })

  chat.text.value = '一'
  const sending = chat.send()
  // `send` has emptied the composer already, so `+=` leaves just 再写 in it. After the failure,
  // `joinTexts` puts the unsent 一 in front, with a blank line between them.
  chat.text.value += '再写'
  await expect(sending).resolves.toBe(false)
  expect([chat.text.value, chat.problem.value]).toEqual(['一\n\n再写', '没发出去，请稍后再试'])
  expect(questions(chat)).not.toContain('一')

  // A question that was pressed, not typed
  chat.text.value = '明天怎么跑好'
  await expect(chat.send('明天怎么跑')).resolves.toBe(false)
  expect(chat.text.value).toBe('明天怎么跑\n\n明天怎么跑好')

  chat.text.value = '二'
  // The runner leaves before the failure is known, so 二 can't go back to the composer that is now
  // on the screen. It waits in the queue of the first conversation instead, which is held.
  const left = chat.send()
  await select(second)
  await expect(left).resolves.toBe(false)
  expect(chat.text.value).toBe('')
  await select(first)
  expect([waiting(chat), chat.queue.value.held]).toEqual([['二'], true])

  // The session expires while a question is being sent; somebody else uses the phone meanwhile.
  await post('/sample/behave')
  await post('/sample/delay', { path: '*/chat-stream', ms: 500 })
  chat.text.value = '三'
  void chat.send()
  chat.text.value = '四'
  markSignedOut()
  markSignedIn(runner + 1)
  // The watch on `runnerId` in `useComposerText` is synchronous, so the text is gone without
  // waiting for a tick. The other runner mustn't see the queue either.
  expect([chat.text.value, Object.keys(chat.queue.value.items)]).toEqual(['', []])
  markSignedOut()
  markSignedIn(runner)
  await post('/sample/behave')
  await select(first)
  // The sign-out may have come before or after the service received 三, so it may be waiting or
  // asked; it just mustn't be lost.
  await expect.poll(() => [...waiting(chat), ...questions(chat)].sort().join()).toContain('三')
  expect(waiting(chat)).toContain('二')
  expect(chat.text.value).toBe('四')

  // Unlike `markSignedOut`, which left 二 and 四 for the runner's return, this must remove them from
  // the storage.
  signOutAndForget()
  expect(JSON.stringify(localStorage)).not.toMatch(/[二四]/)
})

test('a question that is sent again after a failure appears only once in the conversation', async () => {
  const { chat, asked, first } = await openCoach()
  const times = (text: string) => questions(chat).filter((one) => one === text).length
  const path = `/langchain/conversations/${first}/chat-stream`

  // The service has received the question, and the connection breaks before the first word.
  await post('/sample/cut', { path, after: 0, times: 1 })
  // `send` succeeds although no word came: `hasArrived` reads the conversation again, finds the
  // message id, and the answer is resumed under that id.
  await expect(chat.send('跑前吃什么')).resolves.toBe(true)
  await answered(chat)
  expect([times('跑前吃什么'), new Set(asked.map(({ message }) => message.id)).size]).toEqual([1, 1])

  // It isn't known whether the question arrived. Sent again, it keeps its id.
  await post('/sample/refuse', { path, status: 503, times: 1 })
  chat.text.value = '跑鞋多久换'
  await expect(chat.send()).resolves.toBe(false)
  // The unchanged text matches one of the `returned` questions, so `newQueuedQuestion` reuses its
  // id, and `messageIdOf` makes the same message id of it.
  await expect(chat.send()).resolves.toBe(true)
  await answered(chat)
  const [again, before] = [asked.at(-1)!, asked.at(-2)!]
  expect([times('跑鞋多久换'), again.message.id, chat.text.value]).toEqual([1, before.message.id, ''])

  // One card, answered in two tabs
  const formAnswer = { cardId: 'card-1', kind: null, purpose: null, answers: [] }
  await chat.send('好', { formAnswer })
  await answered(chat)
  await chat.send('好', { formAnswer })
  await answered(chat)
  expect(times('好')).toBe(1)
  await signPageOut()
})

test('if the conversation was deleted on another device, the next question begins a new one', async () => {
  const { chat, first } = await openCoach()
  // Deleted through the API and not through the page, which still has the conversation open when
  // it sends.
  await chatApi.deleteConversation(first)
  chat.text.value = '组间歇多久'
  await expect(chat.send()).resolves.toBe(true)
  await answered(chat)
  expect(selectedChatId.value).not.toBe(first)
  expect([questions(chat), chat.text.value, chat.problem.value]).toEqual([['组间歇多久'], '', ''])
  await signPageOut()
})

test('questions wait in the queue, but one that the runner sends at once interrupts the current answer', async () => {
  const { chat, asked } = await openCoach({ pace: 0.1 })
  await chat.send('组间歇多久')
  for (const text of ['甲', '乙', '丙', '丁', '戊', '己']) {
    chat.text.value = text
    // `QUEUE_LIMIT` is 5, so the sixth question, 己, is turned down, and its text stays in the
    // composer.
    expect(chat.enqueue()).toBe(text !== '己')
  }
  expect(chat.text.value).toBe('己')
  await speaking(chat)
  // Index 2 is 丙. The running answer ends as `cut-in`, which, unlike a stop, doesn't hold the
  // queue, so 甲 follows by itself once 丙 is answered.
  await chat.sendNow(chat.queue.value.items[2]!.id)
  const cutOff = chat.messages.value.at(-2)!
  expect([cutOff.stopped, questions(chat).at(-1), waiting(chat)]).toEqual([
    true,
    '丙',
    ['甲', '乙', '丁', '戊'],
  ])

  await expect.poll(() => asked.at(-1)?.message.content).toBe('甲')
  await speaking(chat)
  const said = chat.streaming.value!.content.trim()
  // The partial answer must stand among the messages at once, with the text read just before; its
  // id comes later, hence the poll. A stop counts as `canceled`, so `afterTurn` holds 乙, 丁 and 戊.
  chat.stop()
  expect(chat.messages.value.at(-1)).toMatchObject({
    stopped: true,
    content: expect.stringContaining(said),
  })
  await expect.poll(() => chat.messages.value.at(-1)?.id).toEqual(expect.any(String))
  expect([waiting(chat), chat.queue.value.held]).toEqual([['乙', '丁', '戊'], true])

  // Index 1 is 丁, now that 甲 has been sent. It leaves the queue and is put before the 己 that is
  // still in the composer, so the questions asked at the end go from 乙 straight to 戊.
  chat.edit(chat.queue.value.items[1]!.id)
  expect(chat.text.value).toBe('丁\n\n己')
  chat.resumeQueue()
  await expect.poll(() => asked.at(-1)?.message.content).toBe('戊')
  await answered(chat)
  expect(questions(chat).slice(-5)).toEqual(['组间歇多久', '丙', '甲', '乙', '戊'])
  await signPageOut()
})

test('after a reload, a queued question waits as long as the coach may still write something after his card', async () => {
  const { first, asked } = await openCoach()
  const turns = useCoachTurns()
  const next = { id: 'q_next', text: '那明天呢', attachments: [] }
  turns.change(first, (box) => ({ ...box, items: [next] }))
  const now = new Date().toISOString()
  const question = newMessage('user', '现在能跑多快')
  const card = newMessage('tool', '{}', { toolName: 'buildTrainingChartSpec' })
  // The tool's card comes last, dated just now, with no text of the coach after it. The turn may
  // still go on, so `settle` must leave the queued question in `items`.
  turns.settle(
    first,
    [question, card].map((message) => ({ ...message, createdAt: now })),
  )
  expect([turns.outboxOf(first).items, asked]).toEqual([[next], []])
  await signPageOut()
})

test('the coach answers in two conversations at once', async () => {
  const { chat, first, second, select } = await openCoach({ pace: 0.1 })
  await chat.send('现在能跑多快')
  await select(second)
  // Streams are kept by conversation in `activeTurns`, so opening the second one hides the first
  // answer without ending it.
  expect(isStreaming(chat)).toBe(false)
  await chat.send('组间歇多久')
  await answered(chat)
  expect(questions(chat).at(-1)).toBe('组间歇多久')
  await select(first)
  await answered(chat)
  expect(questions(chat).at(-1)).toBe('现在能跑多快')
  expect(chat.messages.value.at(-1)!.role).toBe('assistant')
  await signPageOut()
})

test('a failed answer is shown as such, and the question can be asked again', async () => {
  const { chat, asked } = await openCoach()
  await post('/sample/coach', { failures: ['agent-loop-failed'] })
  await chat.send('周末怎么安排')
  await answered(chat)
  expect(chat.messages.value.at(-1)).toMatchObject({ role: 'assistant', localOnly: true })
  // This time the retry itself can't be sent; the failed answer must still be there, so that the
  // runner can try once more.
  await post('/sample/refuse', { path: '*/chat-stream', status: 503, times: 1 })
  await expect(chat.retry()).resolves.toBe(false)
  expect(chat.messages.value.at(-1)).toMatchObject({ localOnly: true })
  await expect(chat.retry()).resolves.toBe(true)
  await answered(chat)
  expect(asked.at(-1)).toMatchObject({ retry: true })
  expect(chat.messages.value.at(-1)!.localOnly).toBeUndefined()
  expect(questions(chat).filter((text) => text === '周末怎么安排')).toHaveLength(1)
  await signPageOut()
})

test('a retry deletes nothing that was asked since: neither here, after an interruption, nor on another device', async () => {
  const { chat, asked, first } = await openCoach({ pace: 0.1 })
  await chat.send('组间歇多久')
  await speaking(chat)
  chat.enqueue('跑前吃什么')
  await chat.sendNow(chat.queue.value.items[0]!.id)
  await answered(chat)
  expect(questions(chat).slice(-2)).toEqual(['组间歇多久', '跑前吃什么'])

  // Plays the other device: the body of the first request, with a new id and text, goes straight
  // to `chatStream`, so the page's own state doesn't learn of 鞋呢. The empty loop below reads that
  // answer to its end.
  const elsewhere = { ...asked[0]!, message: { ...asked[0]!.message, id: 'msg_elsewhere', content: '鞋呢' } }
  for await (const _ of chatStream(first, elsewhere as unknown as ChatTurnRequest));
  await post('/sample/delay', { path: `/langchain/conversations/${first}`, ms: 500, times: 1 })
  const retried = chat.retry()
  // The answer’s place appears before it is known whether the question may be asked again.
  await expect.poll(() => chat.isAnswering.value, { interval: 5 }).toBe(true)
  // The three are the two questions from this page and the one from elsewhere; a retry sent before
  // the check is done would be the fourth.
  expect(asked).toHaveLength(3)
  await expect(retried).resolves.toBe(false)
  expect([chat.isAnswering.value, chat.problem.value]).toEqual([false, '后面又问过别的，没有重试'])
  expect(questions(chat).slice(-3)).toEqual(['组间歇多久', '跑前吃什么', '鞋呢'])

  // The runner thinks better of it.
  const answer = chat.messages.value.at(-1)
  await post('/sample/delay', { path: `/langchain/conversations/${first}`, ms: 500, times: 1 })
  void chat.retry()
  await expect.poll(() => chat.isAnswering.value, { interval: 5 }).toBe(true)
  // Stopped during the check, before any request has gone out, so the earlier answer must be back
  // unchanged.
  chat.stop()
  expect(chat.messages.value.at(-1)).toEqual(answer)
  expect(asked).toHaveLength(3)
  await signPageOut()
})

test('a runner without AI consent is asked for it before a question is sent again', async () => {
  const { chat, asked } = await openCoach()
  const { aiConsentDialogOpen, settleAiConsentDialog } = useAiConsent()
  await post('/sample/coach', { failures: ['ai-consent-required'] })
  await chat.send('周末怎么安排')
  await answered(chat)
  // Declining comes first: that retry sends nothing and resolves to false, so there is still just
  // one request when the second round opens the dialog.
  for (const agrees of [false, true]) {
    const retried = chat.retry()
    await expect.poll(() => aiConsentDialogOpen.value).toBe(true)
    expect(asked).toHaveLength(1)
    await settleAiConsentDialog(agrees)
    await expect(retried).resolves.toBe(agrees)
  }
  await answered(chat)
  expect(asked).toHaveLength(2)
  await signPageOut()
})

test('a question from another screen goes to the conversation about its subject, or waits in the composer if none can be created', async () => {
  const { chat, first, asked, select } = await openCoach()
  chat.text.value = '写到一半'
  // Only the creation of a conversation fails. The question then goes in front of the text already
  // typed, and the open conversation stays selected.
  await post('/sample/refuse', { path: '/langchain/conversations', method: 'POST', status: 503 })
  await chat.takeQuestion('这周怎么安排')
  expect([selectedChatId.value, chat.text.value, asked]).toEqual([first, '这周怎么安排\n\n写到一半', []])

  await post('/sample/behave')
  chat.text.value = ''
  const about = { kind: 'ACTIVITY', trainResultId: 1 } as const
  await chat.takeQuestion('这次跑得怎么样', about)
  expect(selectedChatId.value).not.toBe(first)
  await expect.poll(() => questions(chat)).toEqual(['这次跑得怎么样'])
  expect(chat.text.value).toBe('')
  await answered(chat)

  const aboutRun = selectedChatId.value
  await select(first)
  chat.text.value = '写到一半'
  // The same `about` must lead back to the conversation begun above, although another one is open,
  // and the half-written text stays in the composer.
  await chat.takeQuestion('下次呢', about)
  expect([selectedChatId.value, chat.text.value]).toEqual([aboutRun, '写到一半'])
  await expect.poll(() => questions(chat)).toEqual(['这次跑得怎么样', '下次呢'])
  await answered(chat)
  await signPageOut()
})

test('a question from another screen that can’t be sent waits in its own conversation, not in the one that the runner has opened since', async () => {
  const { chat, first, second, select } = await openCoach({ pace: 0.3 })
  await select(second)
  await chat.send('现在能跑多快')
  await speaking(chat)
  await select(first)

  // Set only after the second conversation's answer has begun, so that it hits the new question
  // and not that stream. The 300 ms leave time to open the other conversation before the refusal.
  await post('/sample/delay', { path: '*/chat-stream', ms: 300 })
  await post('/sample/refuse', { path: '*/chat-stream', status: 500 })
  const taken = chat.takeQuestion('组间歇多久')
  await expect.poll(() => chat.isAnswering.value, { interval: 5 }).toBe(true)
  const own = selectedChatId.value!
  await select(second)
  expect(chat.isAnswering.value).toBe(true)
  await taken
  expect(chat.text.value).toBe('')
  expect(
    useCoachTurns()
      .outboxOf(own)
      .items.map(({ text }) => text),
  ).toEqual(['组间歇多久'])
  await post('/sample/behave')
  await answered(chat)
  await signPageOut()
})

test('a new title and a rating are shown at once, and undone if the service refuses them', async () => {
  const { chat, changes, feedback, first, second, select } = await openCoach()
  const { title } = chat.chat.value!
  const { id } = chat.messages.value.at(-1)!
  const rating = () => feedback.feedbackByMessageId.value[id!]?.rating
  await post('/sample/refuse', { path: '/langchain/conversations/*', msg: 'not-now' })

  // Neither call is awaited yet, so that the trimmed title and the rating can be seen before the
  // refusal undoes them.
  const renamed = changes.rename(first, ' 长跑 ')
  const rated = feedback.saveFeedback(id!, 'UP')
  await expect.poll(() => [chat.chat.value?.title, rating()]).toEqual(['长跑', 'UP'])
  await expect(renamed).resolves.toBe(false)
  await rated
  await expect.poll(() => [chat.chat.value?.title, rating()]).toEqual([title, undefined])

  await post('/sample/behave')
  // The empty comment is expected back as null. The runner leaves while the rating is being saved,
  // and it must still be filed under the first conversation.
  const stored = feedback.saveFeedback(id!, 'DOWN', '', { reasonTags: ['too_long'] })
  await select(second)
  await stored
  await select(first)
  await expect.poll(rating).toBe('DOWN')
  expect(feedback.feedbackByMessageId.value[id!]).toMatchObject({
    comment: null,
    metadata: { source: 'ai-chat', reasonTags: ['too_long'] },
  })
  await signPageOut()
})
