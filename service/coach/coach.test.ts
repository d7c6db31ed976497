/*
 * Holds whole conversations with a running service and checks both the streamed events and what is
 * stored afterwards. meet prepares a sample runner and the coach's manner and opens a first
 * conversation, and begin opens further ones for the same runner. An answer can be taken as the
 * raw response from listen, as parsed events from hear, or through ask, which turns plain text
 * into a new question first. Some tests then change consents, visibility or sharing and ask again
 * to see the effect. Steps within a test build on each other, because later answers depend on what
 * was said or changed before.
 */
import { expect, test } from 'vitest'
import { DESK_QUICK_ACTIONS } from '../../src/coach/reading-desk/sources.ts'
import type {
  CoachContextRef,
  ConversationRecord,
  ConversationSource,
  MessageRecord,
} from '../../src/lib/api/coach.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { AI_CONSENT_VERSION } from '../../src/lib/host/legal.ts'
import { bookKeyOf, libraryMarkTarget } from '../../src/library/book-key.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { decideConsent } from '../consents.ts'
import { glanceAt, runsOfDays } from '../figures/glance.ts'
import { sampleId, todayOf, type SampleName } from '../people.ts'
import { bestEffortsOf } from '../profile/best-efforts.ts'
import { isRun } from '../runs/activity.ts'
import { startSignInSession } from '../sign-in-sessions.ts'
import { diaryOf } from '../training/diary.ts'

// These tests talk to the coach over the network, as the client does.

const ALL = '/langchain/conversations'
/**
 * Sent as readers with a question, this makes the captain a reader of the answer; without it the
 * runner asks alone.
 */
const IN_TEAM = { userIds: [sampleId.captain], teamId: 501 }

/**
 * manner is spread last, so it overrides the defaults: { mayRead: false } keeps pace 0 but takes
 * the permission away. The result merges the service, the helpers and the first conversation, so a
 * test can pick world, call and ask from one object.
 */
async function meet(name: SampleName, manner: object = {}) {
  const service = await startOwnService()
  const call = clientFor(service, name)
  await call('POST', '/sample/coach', { pace: 0, mayRead: true, ...manner })
  // listen goes past call, so it needs a bearer token of its own.
  const { token } = startSignInSession(service.world, sampleId[name])

  async function begin(contextRef?: CoachContextRef) {
    const { data: conversation } = await call<ConversationRecord>('POST', ALL, { contextRef })
    const one = `${ALL}/${conversation.id}`
    // Ids count up within one conversation: msg-0, msg-1 and so on. Sending the same question
    // object again repeats its id, while ask makes a new one each time.
    let asked = 0
    const questionOf = (content: string) => ({ id: `msg-${asked++}`, role: 'USER', content })
    // Plain fetch leaves the response unread, so a test can read it piece by piece, see it break
    // off, or parse a refusal as JSON.
    const listen = (message: object, more: object = {}) =>
      fetch(`${service.url}/api${one}/chat-stream`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ id: conversation.id, title: conversation.title, message, ...more }),
      })
    // Resolves only when the whole stream has ended, so what a test reads from the service next
    // comes after the answer.
    const hear = async (message: object, more?: object) => heardIn(await (await listen(message, more)).text())
    const ask = (content: string, more?: object) => hear(questionOf(content), more)
    // Fetched anew on each call, so it shows what is stored and not what was streamed.
    const messages = async () => (await call<ConversationRecord>('GET', one)).data.messages!
    return { conversation, one, questionOf, listen, hear, ask, messages }
  }
  return { ...service, call, begin, ...(await begin()) }
}

function heardIn(stream: string) {
  // Only an event line directly followed by its data line counts. The closing [DONE] isn't JSON,
  // so it becomes an empty object instead of making the parser throw.
  const events = [...stream.matchAll(/^event: (.+)\ndata: (.+)$/gm)].map(([, name, data]) => ({
    name: name!,
    data: data === '[DONE]' ? {} : JSON.parse(data!),
  }))
  const of = (wanted: string) => events.filter(({ name }) => name === wanted).map(({ data }) => data)
  const text = of('message.delta')
    .map(({ content }) => content)
    .join('')
  // A tool result is a JSON string inside the JSON of the event, so it has to be parsed a second
  // time.
  const results = of('tool.result').map(({ result }) => JSON.parse(result))
  return { names: events.map(({ name }) => name), of, text, results }
}

/**
 * Drops tool messages and messages without content, which leaves the questions and answers in
 * stored order.
 */
const textsOf = (messages: readonly MessageRecord[]) =>
  messages.flatMap(({ role, content }) => (role !== 'TOOL' && content ? [content] : []))

test('the coach asks once whether he may read the records, then answers the waiting question', async () => {
  const { ask, messages } = await meet('runner', { mayRead: false })
  const question = '上个月跑了多少公里'
  const [card] = (await ask(question)).results
  expect(card).toMatchObject({ status: 'asked', purpose: 'READ_TRAINING' })

  const answers = [{ questionId: 'read', optionIds: ['yes'], other: null, value: null, text: null }]
  const { text } = await ask('可以看', { formAnswer: { cardId: card.cardId, answers } })
  // The reply is about last month's distance, not about 可以看, so the first question must have been
  // kept while the card was open.
  expect(text).toMatch(/^上个月跑了 \d+/)
  const asked = (await messages()).filter(({ role }) => role === 'USER')
  // Matching an array also checks its length: the waiting question isn't stored a second time when
  // it gets its answer.
  expect(asked).toMatchObject([
    { content: question },
    { content: '可以看', formAnswer: { purpose: 'READ_TRAINING' } },
  ])
  expect((await ask('明天练什么')).results).not.toContainEqual(expect.objectContaining({ status: 'asked' }))
})

test('after a broken stream the answer is sent again from its beginning, and nothing is stored twice', async () => {
  const { call, questionOf, listen, hear, messages } = await meet('veteran')
  // The cut happens once, so the same question can get through on the second attempt.
  await call('POST', '/sample/cut', { path: '*chat-stream', after: 60, times: 1 })
  const question = questionOf('轻松跑多慢才对')
  // The response itself arrives, and only reading its body fails. Node's fetch reports a body that
  // breaks off as “terminated”.
  await expect((await listen(question)).text()).rejects.toThrow('terminated')
  // The same object goes out again with the same id, so one question and one answer are stored,
  // not two questions.
  const { text, names } = await hear(question)
  expect(names.at(-1)).toBe('done')
  expect(textsOf(await messages())).toEqual([question.content, text])

  // A retry replaces the stored answer: the list still has two texts, and the second is now the
  // new one.
  const again = await hear(question, { retry: true })
  expect(textsOf(await messages())).toEqual([question.content, again.text])
  expect((await messages()).at(-1)!.sources).toEqual([
    expect.objectContaining({ title: '先跑慢', digest: expect.any(String) }),
  ])

  // Another device has asked something since.
  await hear(questionOf('间歇怎么跑'))
  const before = await messages()
  // A refused retry comes as plain JSON instead of an event stream, so it is read from listen and
  // not through hear.
  expect(await (await listen(question, { retry: true })).json()).toMatchObject({ msg: 'retry-not-allowed' })
  expect(await messages()).toEqual(before)
})

test('when an answer is stopped, what was said stays, and the rest comes on request', async () => {
  const { call, one, questionOf, listen, ask, messages } = await meet('runner', { pace: 0.1 })
  const question = questionOf('组间歇多久')
  // The first request has its response before the second starts. The second sends the same
  // question id and stays a promise until the answer has been stopped.
  const [reader, elsewhere] = [(await listen(question)).body!.getReader(), listen(question)]
  const decoder = new TextDecoder()
  let heard = ''
  // Waits for the first piece of the answer, so that the stop comes after something was said.
  while (!heard.includes('message.delta')) heard += decoder.decode((await reader.read()).value)
  await call('POST', `${one}/stop`)
  const last = (await messages()).at(-1)!
  expect(last).toMatchObject({ role: 'ASSISTANT', stopped: true })
  // Another device got just as much of the answer.
  expect(heardIn(await (await elsewhere).text()).text.trim()).toBe(last.content)
  // These words belong to the rest of the answer. If they were here already, the stop would have
  // come too late to prove anything.
  expect(last.content).not.toContain('别站着')
  await call('POST', '/sample/coach', { pace: 0 })
  expect((await ask('继续')).text).toContain('别站着')
})

test('when an answer fails, the question stays; without consent to the use of AI, nothing is stored', async () => {
  // Each answer uses up one failure in this order, so the third question goes through.
  const { ask, messages } = await meet('runner', { failures: ['ai-consent-required', 'agent-loop-failed'] })
  expect((await ask('你好')).of('error')).toEqual([{ message: 'ai-consent-required' }])
  expect(await messages()).toEqual([])
  expect((await ask('你好')).of('error')).toEqual([{ message: 'agent-loop-failed' }])
  // 你好 was asked twice but is stored once, because the attempt without consent left nothing
  // behind.
  expect(textsOf(await messages())).toEqual(['你好'])
  expect((await ask('在吗')).names).not.toContain('error')

  const newcomer = await meet('newcomer')
  // The newcomer is refused before a stream begins, with a JSON body, while the runner above got
  // the same message as an error event.
  const refusal = await newcomer.listen(newcomer.questionOf('你好'))
  expect(await refusal.json()).toMatchObject({ code: 400, msg: 'ai-consent-required' })
  expect(await newcomer.messages()).toEqual([])
})

test('conversations are listed in pages and named after their first question; they can be renamed and deleted, and answers rated', async () => {
  const { call, conversation, one, ask, messages } = await meet('runner')
  await ask('明天练什么')
  // The title may come later than the end of the answer, so this polls until it is there.
  await expect
    .poll(async () => (await call('GET', `${one}/extras`)).data)
    .toMatchObject({ title: '明天练什么' })
  await call('PATCH', one, { id: conversation.id, title: '周末长跑' })

  const { data: all } = await call<ConversationRecord[]>('GET', ALL)
  expect(all[0]).toMatchObject({ id: conversation.id, title: '周末长跑', titleSource: 'MANUAL' })
  // At least three conversations are needed, or the page of two below couldn't be full.
  expect(all.length).toBeGreaterThan(2)
  // The list begins with this conversation, and before leaves it out: of a, b, c, d, a page of two
  // before a is b and c.
  const { data: rest } = await call('GET', `${ALL}?limit=2&before=${conversation.id}`)
  expect(rest).toEqual(all.slice(1, 3))

  const { id: messageId } = (await messages()).at(-1)!
  await call('PUT', `${one}/messages/${messageId}/feedback`, { rating: 'UP' })
  expect((await call('GET', `${one}/feedback`)).data).toMatchObject([{ messageId, rating: 'UP' }])

  await call('DELETE', one)
  expect((await call('GET', ALL)).data).toEqual(all.slice(1))
  expect(await call('GET', one)).toMatchObject({ msg: 'conversation-not-found' })
})

test('only the runner finds their conversations about a run; the coach speaks of a teammate’s run only if the team may see it and the teammate allows AI to use it', async () => {
  const { world, url, call, begin } = await meet('runner')
  // Takes the last run in the diary and passes over activities that aren't runs.
  const runOf = (name: SampleName) => diaryOf(world, sampleId[name]).activities.filter(isRun).at(-1)!.item
  const { id, name } = runOf('runner').trainResult
  const { conversation, ask } = await begin({ kind: 'ACTIVITY', trainResultId: id })
  expect(conversation.contextRef).toMatchObject({ available: true, self: true, label: name })
  expect((await ask('这次跑得怎么样')).results).toContainEqual(expect.objectContaining({ activityId: id }))
  const mentions = `${ALL}/mentions?trainResultId=${id}`
  expect((await call('GET', mentions)).data).toContainEqual(
    expect.objectContaining({ source: 'ANCHOR', conversationId: conversation.id }),
  )
  // Uses the same service as the runner, so the captain asks about the very same conversation.
  const captain = clientFor({ url }, 'captain')
  expect((await captain('GET', mentions)).data).toEqual([])
  // The captain gets the same message as for a deleted conversation, so the reply doesn't reveal
  // that it exists.
  expect(await captain('GET', `${ALL}/${conversation.id}`)).toMatchObject({ msg: 'conversation-not-found' })

  const mates = runOf('captain')
  const about = { kind: 'ACTIVITY', trainResultId: mates.trainResult.id, teamId: 501 } as const
  const distance = `${mates.summary!.distance!.toFixed(1)} 公里`
  // Each call begins a new conversation, so nothing the coach said about the run before can slip
  // into the next answer.
  const tell = async () => (await (await begin(about)).ask('这次练得怎么样')).text
  expect(await tell()).toContain(distance)
  const consent = { type: 'AI_DATA_PROCESSING', version: AI_CONSENT_VERSION } as const
  // It is the captain's consent that counts here, since the run is his, though the runner asks.
  decideConsent(world, sampleId.captain, { ...consent, granted: false })
  expect(await tell()).not.toContain(distance)
  // With the consent back, only the visibility can change the next answer.
  decideConsent(world, sampleId.captain, { ...consent, granted: true })
  await captain('PATCH', `/statistic/train/${about.trainResultId}/visibility`, { visibility: 'PRIVATE' })
  expect(await tell()).toContain('这次跑步看不到了')
})

test('the questions on the coach’s card can also be answered by typing', async () => {
  const { world, ask } = await meet('newcomer')
  const agreed = { type: 'AI_DATA_PROCESSING', version: AI_CONSENT_VERSION, granted: true } as const
  // The newcomer has given no consent to AI yet and would be refused without this.
  decideConsent(world, sampleId.newcomer, agreed)
  await ask('帮我排个计划')
  // The typed 三天 fills in the open card and comes back as a dayCount of 3.
  expect((await ask('一周能跑三天，周末时间多')).results).toContainEqual(
    expect.objectContaining({ status: 'draft', dayCount: 3 }),
  )
})

test('a danger that the runner types into a question card counts as a message, another sport as an answer', async () => {
  const { ask } = await meet('runner')
  const answerWith = async (other: string) => {
    // Asks for a new card each time and takes the last result, which holds it.
    const [{ cardId }] = (await ask('帮我排一周')).results.slice(-1)
    const unsaid = { optionIds: null, other: null, value: null, text: null }
    // Apart from the typed text, both calls send the same answers: pain 1 and cycling. So the text
    // alone decides whether a plan follows.
    const answers = [
      { ...unsaid, questionId: 'pain', value: 1 },
      { ...unsaid, questionId: 'can', optionIds: ['bike'], other },
    ]
    return ask('', { formAnswer: { cardId, answers } })
  }
  expect((await answerWith('瑜伽')).results).toContainEqual(expect.objectContaining({ status: 'draft' }))
  const { text, results } = await answerWith('胸口疼，喘不上气')
  expect(text).toContain('120')
  expect(results).not.toContainEqual(expect.objectContaining({ status: 'draft' }))
})

test('an answer on an older card about a danger counts, but ends nothing that was reported again since', async () => {
  const { ask, begin } = await meet('veteran')
  const press = (cardId: string, option: string) =>
    ask('', {
      formAnswer: {
        cardId,
        answers: [{ questionId: 'doctor', optionIds: [option], other: null, value: null, text: null }],
      },
    })
  const [first] = (await ask('跑步的时候胸口疼')).results
  const elsewhere = await begin()
  await elsewhere.ask('今天跑步胸口又疼了')
  // The second report is later than the first card, so this press settles only the first. The
  // reply quotes the second and brings a card for it.
  const { text, results } = await press(first.cardId, 'may-run')
  expect(text).toContain('你说过「今天跑步胸口又疼了」')
  expect((await press(results[0].cardId, 'may-run')).text).toContain('头一周不上强度')
  // Any answer that doesn't end a trouble makes it last anew, even if it was settled, so the first
  // report counts again in the other conversation.
  await press(first.cardId, 'not-allowed')
  expect((await elsewhere.ask('帮我排一周')).text).toContain('你说过「跑步的时候胸口疼」')
})

test('the coach quotes the books on the desk, and uses nothing else if the runner limits him to them', async () => {
  const { call, one, ask } = await meet('runner')
  const keyed = async (title: string) => ({ sourceKind: 'LIBRARY', bookKey: await bookKeyOf(title) })
  const put = (source: object) => call<ConversationSource[]>('POST', `${one}/sources`, source)
  const question = '间歇最后一组总是垮，怎么办'

  // The mark is in a book that isn't put on the desk itself, so its quote can only come from the
  // mark.
  const target = libraryMarkTarget(await bookKeyOf('口袋里的胶'), 0)
  await call('POST', '/reading/marks', { target, kind: 'BOLD', quote: '等饿了再吃' })
  const { data: marks } = await call<{ id: number; quote: string }[]>('GET', '/reading/marks/mine')
  await put(await keyed('组与组之间'))
  await put(await keyed('最后一圈想什么'))
  const { data: desk } = await put({ sourceKind: 'MARK', markId: marks[0]!.id })
  // A mark is known by its quote and a book, which has none, by its title. The desk keeps the
  // order in which they were added.
  expect(desk.map(({ title, quote }) => quote ?? title)).toEqual([
    '组与组之间',
    '最后一圈想什么',
    '等饿了再吃',
  ])

  const both = await ask(question)
  expect(both.of('tool.call').map(({ name }) => name)).not.toContain('retrieveTrainingKnowledge')
  expect(both.of('source.read')).toHaveLength(3)
  expect(both.text).toContain('[资料：《组与组之间》，第 2 章 最后一组定成败]')

  await call('PATCH', `${one}/source-scope`, { sourceScope: 'STRICT_BOOK' })
  // Before, only the search for training knowledge was left out; with the strict scope no tool is
  // called at all.
  expect((await ask(question)).of('tool.call')).toEqual([])
  const compared = await ask(DESK_QUICK_ACTIONS[0]!.prompt)
  // The s flag lets the dots run across line breaks, and the pattern also fixes the order of the
  // two books.
  expect(compared.text).toMatch(/收，还是撑完？.*《组与组之间》：忽然慢了.*《最后一圈想什么》：累可以商量/s)
  const focused = await ask(question, { focusSourceId: desk[1]!.id })
  expect(focused.of('source.read').map(({ title }) => title)).toEqual(['最后一圈想什么'])
  // An ill runner may still compare books, but isn't sent running by one.
  expect((await ask('我发烧了')).text).toContain('一步都不跑')
  expect((await ask('帮我排一周')).text).toContain('先不跑')
  expect((await ask(DESK_QUICK_ACTIONS[0]!.prompt)).text).toContain('《最后一圈想什么》')

  // Three sources are on the desk already. The same book is added three times, so repeats count
  // towards the limit too.
  await put(await keyed('先跑慢'))
  await put(await keyed('先跑慢'))
  expect((await put(await keyed('先跑慢'))).msg).toBe('too-many-sources')
})

test('in front of others the coach says nothing about the runner’s private runs, body or plan', async () => {
  const { world, call, ask } = await meet('runner')
  const last = runsOfDays(glanceAt(world, sampleId.runner), 7).at(-1)!
  const before = async (question: string) => (await ask(question, { readers: IN_TEAM })).text
  const { id } = last.activity.item.trainResult
  await call('PATCH', `/statistic/train/${id}/visibility`, { visibility: 'PRIVATE' })
  const latest = '我最近一次跑步是哪天'
  // Both answers come after the run was hidden, so they differ only because of who is reading.
  expect(await before(latest)).not.toBe((await ask(latest)).text)
  for (const question of ['今天练什么', '我的伤怎么样了', '昨晚睡得怎么样'])
    expect(await before(question)).toContain('单独问我')
  const { results: pictures } = await ask('有氧和无氧有什么区别', { readers: IN_TEAM })
  expect(pictures).toMatchObject([{ concept: { id: 'energy_systems', data: {} } }])
  expect(JSON.stringify(pictures)).not.toContain('春季马拉松')
  // The question names no side, so 右膝 could only come from the runner's records.
  const ofPain = await before('膝盖外侧疼怎么办')
  expect(ofPain).not.toContain('右膝')
  // Nobody should have to tell a team how much it hurts.
  expect(ofPain).toContain('打开教练，单独告诉我')
})

test('in front of others the coach uses only what all of them may see', async () => {
  const { world, call, ask } = await meet('runner')
  const say = async (question: string) => (await ask(question, { readers: IN_TEAM })).text
  const fastest = '队里5公里谁最快'
  // The runner is a member like the others. The profile has the same best time as the run.
  const { distances } = bestEffortsOf(world, sampleId.runner, todayOf(world, sampleId.runner))
  const { best } = distances.find(({ distanceM }) => distanceM === 5000)!
  // Formatted with the client's own function, so the text can be searched for exactly this time.
  const time = formatClockDuration(best!.elapsedSeconds)
  expect(await say(fastest)).toContain(time)
  await call('PATCH', `/statistic/train/${best!.trainResultId}/visibility`, { visibility: 'PRIVATE' })
  expect(await say(fastest)).not.toContain(time)

  expect(await say('跑步能减肥吗')).not.toMatch(/\d 公斤/)
  const [ofWeek, ofBest] = ['这周跑了多少', '我全马最快跑过多少'] as const
  // Checked before sharing is switched off, so that the refusal below is surely due to the switch.
  expect(await say(ofBest)).not.toContain('不方便')
  await call('PATCH', '/ai/athlete-profile', { shareBestEffortsWithTeam: false })
  expect(await say(ofBest)).toContain('不方便')
  // Switched on again, so that what follows depends on the team sharing alone.
  await call('PATCH', '/ai/athlete-profile', { shareBestEffortsWithTeam: true })
  expect(await say(ofWeek)).not.toContain('不方便')
  expect(await say(fastest)).toContain('你')
  await call('PUT', '/user/team-sharing/501', { level: 'NONE' })
  await call('PUT', '/user/team-sharing/502', { level: 'NONE' })
  expect(await say(ofWeek)).toContain('不方便')
  expect(await say(fastest)).not.toContain('你')
})

test('in front of others the coach doesn’t go on with what the runner and he began alone', async () => {
  const { call, one, questionOf, listen, ask } = await meet('member')
  const before = async (question: string) => (await ask(question, { readers: IN_TEAM })).text

  await call('POST', '/sample/coach', { pace: 0.1 })
  const interrupted = await listen(questionOf('我的伤怎么样了'))
  await call('POST', `${one}/stop`)
  // Reads the stopped stream to its end before the pace changes, so that the answer is over when
  // the next question comes.
  await interrupted.text()
  await call('POST', '/sample/coach', { pace: 0 })
  // Alone, 继续 brings the rest of a stopped answer; with others reading, it must not bring out the
  // injury.
  expect(await before('继续')).not.toContain('右小腿')

  expect((await ask('帮我排一周')).results).toContainEqual(expect.objectContaining({ status: 'asked' }))
  // Typed alone, this could answer the open card and lead to a plan. In front of the team the card
  // stays out of it.
  expect(await before('2 分，骑车')).not.toContain('排好了')

  await call('POST', `${one}/sources`, { sourceKind: 'LIBRARY', bookKey: await bookKeyOf('组与组之间') })
  expect(await before('间歇最后一组总是垮，怎么办')).not.toContain('《组与组之间》')
})
