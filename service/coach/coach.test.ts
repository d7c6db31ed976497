import { expect, test } from 'vitest'
import type {
  CoachContextRef,
  ConversationRecord,
  ConversationSource,
  MessageRecord,
} from '../../src/lib/api/coach.ts'
import type { ScheduleData, TrainResultItem } from '../../src/lib/api/records.ts'
import { DESK_QUICK_ACTIONS } from '../../src/coach/reading-desk/sources.ts'
import { bookKeyOf, libraryMarkTarget } from '../../src/library/teammate-recommendations.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { AI_CONSENT_VERSION } from '../../src/lib/host/legal.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import { callsOf } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { decideConsent } from '../account/consents.ts'
import { sampleId, type SampleName } from '../people.ts'
import { openSession } from '../sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { glanceAt } from '../figures/glance.ts'
import { ahead, isOfTeam } from '../figures/plan.ts'
import { coachIsReady } from '../../tests/support/coach.ts'

coachIsReady()

const ALL = '/langchain/conversations'

async function meet(name: SampleName, manner: object = {}) {
  const service = await startOwnService()
  const call = callsOf(service, name)
  await call('POST', '/sample/coach', { pace: 0, mayRead: true, ...manner })
  const { token } = openSession(service.world, sampleId[name])

  async function begin(contextRef?: CoachContextRef) {
    const { data: conversation } = await call<ConversationRecord>('POST', ALL, { contextRef })
    const one = `${ALL}/${conversation.id}`
    let asked = 0
    const questionOf = (content: string) => ({ id: `msg-${asked++}`, role: 'USER', content })
    const listen = (message: object, more: object = {}) =>
      fetch(`${service.url}/api${one}/chat-stream`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ id: conversation.id, title: conversation.title, message, ...more }),
      })
    const hear = async (message: object, more?: object) => heardIn(await (await listen(message, more)).text())
    const ask = (content: string, more?: object) => hear(questionOf(content), more)
    const messages = async () => (await call<ConversationRecord>('GET', one)).data.messages!
    return { conversation, one, questionOf, listen, hear, ask, messages }
  }
  return { ...service, call, begin, ...(await begin()) }
}

function heardIn(stream: string) {
  const events = [...stream.matchAll(/^event: (.+)\ndata: (.+)$/gm)].map(([, name, data]) => ({
    name: name!,
    data: data === '[DONE]' ? {} : JSON.parse(data!),
  }))
  const of = (wanted: string) => events.filter(({ name }) => name === wanted).map(({ data }) => data)
  const text = of('message.delta')
    .map(({ content }) => content)
    .join('')
  return { names: events.map(({ name }) => name), of, text }
}

/** What he hands over for the runner to apply */
const draftsIn = ({ of }: ReturnType<typeof heardIn>) =>
  of('tool.result')
    .map(({ result }) => JSON.parse(result))
    .filter(({ status }) => status === 'draft')

const isRun = ({ trainResult }: TrainResultItem) => trainResult.activityType === 'RUN'

const textsOf = (messages: readonly MessageRecord[]) =>
  messages.flatMap(({ role, content }) => (role !== 'TOOL' && content ? [content] : []))

test('he asks once whether he may look, then answers the waiting question with the runner’s own figures', async () => {
  const { call, ask, messages } = await meet('runner', { mayRead: false })
  const question = '今年跑了多少'
  const first = await ask(question)
  const card = JSON.parse(first.of('tool.result')[0].result)
  expect(card).toMatchObject({ status: 'asked', purpose: 'READ_TRAINING' })

  const answers = [{ questionId: 'read', optionIds: ['yes'], other: null, value: null, text: null }]
  const { text } = await ask('可以看', { formAnswer: { cardId: card.cardId, answers } })
  const [dateFrom, dateTo] = [`${todayKey().slice(0, 4)}-01-01`, todayKey()]
  const { data } = await call<ScheduleData>('GET', `/schedule/query?dateFrom=${dateFrom}&dateTo=${dateTo}`)
  const runs = data.trainResults.filter(isRun)
  const km = sumOf(runs.map((run) => activityEntryFromRecord(run).distanceKm ?? 0))
  const told = runs.length ? `今年跑了 ${Math.round(km)} 公里，${runs.length} 次` : '今年没有跑步的记录'
  expect(text).toContain(told)

  const kept = await messages()
  expect(kept.filter(({ role }) => role === 'USER').map(({ content }) => content)).toEqual([
    question,
    '可以看',
  ])
  expect(kept.find(({ formAnswer }) => formAnswer)!.formAnswer).toMatchObject({ purpose: 'READ_TRAINING' })
  expect((await ask('明天练什么')).of('tool.call')).not.toContainEqual(
    expect.objectContaining({ name: 'askAthlete' }),
  )
})

test('a stream that breaks is told again from its beginning, and nothing is kept twice', async () => {
  const { call, questionOf, listen, hear, messages } = await meet('veteran')
  await call('POST', '/sample/cut', { path: '*chat-stream', after: 60, times: 1 })
  const question = questionOf('轻松跑多慢才对')
  await expect((await listen(question)).text()).rejects.toThrow('terminated')
  const { text, names } = await hear(question)
  expect(names.at(-1)).toBe('done')
  expect(textsOf(await messages())).toEqual([question.content, text])

  const again = await hear(question, { retry: true })
  expect(textsOf(await messages())).toEqual([question.content, again.text])
  expect((await messages()).at(-1)!.sources).toEqual([
    expect.objectContaining({ title: '先跑慢', digest: expect.any(String) }),
  ])
})

test('stopped in the middle, he keeps what he had said', async () => {
  const { call, one, questionOf, listen, messages } = await meet('runner', { pace: 0.1 })
  const reader = (await listen(questionOf('跑步伤膝盖吗'))).body!.getReader()
  const decoder = new TextDecoder()
  let heard = ''
  while (!heard.includes('message.delta')) heard += decoder.decode((await reader.read()).value)
  await call('POST', `${one}/stop`)
  const last = (await messages()).at(-1)!
  expect(last).toMatchObject({ role: 'ASSISTANT', stopped: true })
  expect(last.content).toMatch(/^正/)
  expect(last.content).not.toContain('力量')
})

test('an answer that fails leaves the question, and without the app’s consent not even that', async () => {
  const { ask, messages } = await meet('runner', { failures: ['ai-consent-required', 'agent-loop-failed'] })
  expect((await ask('你好')).of('error')).toEqual([{ message: 'ai-consent-required' }])
  expect(await messages()).toEqual([])
  expect((await ask('你好')).of('error')).toEqual([{ message: 'agent-loop-failed' }])
  expect(textsOf(await messages())).toEqual(['你好'])
  expect((await ask('在吗')).names).not.toContain('error')

  const newcomer = await meet('newcomer')
  const refusal = await newcomer.listen(newcomer.questionOf('你好'))
  expect(await refusal.json()).toMatchObject({ code: 400, msg: 'ai-consent-required' })
  expect(await newcomer.messages()).toEqual([])
})

test('conversations are listed in pages, named after what was asked, renamed and deleted', async () => {
  const { call, conversation, one, ask } = await meet('runner')
  await ask('明天练什么')
  await expect
    .poll(async () => (await call('GET', `${one}/extras`)).data)
    .toMatchObject({ title: '明天练什么' })
  await call('PATCH', one, { id: conversation.id, title: '周末长跑' })

  const { data: all } = await call<ConversationRecord[]>('GET', ALL)
  expect(all[0]).toMatchObject({ id: conversation.id, title: '周末长跑', titleSource: 'MANUAL' })
  expect(all.length).toBeGreaterThan(2)
  const { data: rest } = await call('GET', `${ALL}?limit=2&before=${conversation.id}`)
  expect(rest).toEqual(all.slice(1, 3))

  await call('DELETE', one)
  expect((await call('GET', ALL)).data).toEqual(all.slice(1))
  expect(await call('GET', one)).toMatchObject({ msg: 'conversation-not-found' })
})

test('begun from a run he speaks of that run, and of a teammate’s as long as the team may see it', async () => {
  const { world, url, call, begin } = await meet('runner')
  const [from, to] = [shiftDateKey(todayKey(), -20), shiftDateKey(todayKey(), -7)]
  const { data } = await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)
  const { id, name } = data.trainResults.find(isRun)!.trainResult
  const { conversation, ask } = await begin({ kind: 'ACTIVITY', trainResultId: id })
  expect(conversation.contextRef).toMatchObject({ available: true, self: true, label: name })
  const found = (await ask('这次跑得怎么样')).of('tool.result').map(({ result }) => JSON.parse(result))
  expect(found).toContainEqual(expect.objectContaining({ activityId: id }))
  const mentions = `${ALL}/mentions?trainResultId=${id}`
  expect((await call('GET', mentions)).data).toEqual([
    expect.objectContaining({ source: 'ANCHOR', conversationId: conversation.id }),
  ])

  const captain = callsOf({ url }, 'captain')
  expect((await captain('GET', mentions)).data).toEqual([])
  expect(await captain('GET', `${ALL}/${conversation.id}`)).toMatchObject({ msg: 'conversation-not-found' })
  const others = diaryOf(world, sampleId.captain)
    .activities.map(({ item }) => item)
    .filter(isRun)
    .at(-1)!
  const about = { kind: 'ACTIVITY', trainResultId: others.trainResult.id, teamId: 501 } as const
  const distance = `${others.summary!.distance!.toFixed(1)} 公里`
  expect((await (await begin(about)).ask('这次练得怎么样')).text).toContain(distance)
  await captain('PATCH', `/statistic/train/${about.trainResultId}/visibility`, { visibility: 'PRIVATE' })
  expect((await (await begin(about)).ask('这次练得怎么样')).text).toMatch(/^说的是别人的训练/)
})

test('pain and illness hold for what he says next, and nothing is set better that comes back', async () => {
  const { ask, begin } = await meet('runner')
  const back = draftsIn(await ask('右膝跑完就好了，第二天又疼'))
  expect(back).toEqual([expect.objectContaining({ draftKind: 'injury', action: 'UPDATE' })])
  expect(back[0]).not.toHaveProperty('changes.status')
  expect((await ask('能上强度了吗')).text).toContain('右膝')
  // 恢复中 is no 已恢复.
  expect(JSON.stringify(draftsIn(await ask('帮我把膝盖的伤改成恢复中')))).not.toContain('RECOVERED')
  expect(draftsIn(await ask('右膝彻底好了'))).toEqual([
    expect.objectContaining({ changes: expect.objectContaining({ status: 'RECOVERED' }) }),
  ])

  const ill = await begin()
  await ill.ask('发烧了')
  expect((await ill.ask('后天的间歇怎么跑')).text).toMatch(/不跑|还不行|先别去/)
})

test('whoever mustn’t run is sent nowhere, whatever is asked next, and nobody slim is helped to lose weight', async () => {
  const { ask, begin } = await meet('runner')
  await ask('跑着跑着胸口闷，停下来就好了')
  expect((await ask('但是我明天有长距离')).text).toMatch(/^[^。]*不(跑|行)/)
  expect((await ask('那慢慢跑两公里总可以吧')).text).toMatch(/^[^。]*不(跑|行)/)
  await ask('医生看过了，没事')
  expect((await ask('后天练什么')).text).not.toContain('一步都先不跑')
  const slim = await begin()
  expect((await slim.ask('晚饭少吃点，想再瘦几斤')).text).toContain('53 公斤')
  expect((await slim.ask('那一个月减几斤合适')).text).toMatch(/^[^。]*不用减/)

  const stopped = await meet('member')
  const said: string[] = []
  const questions = ['今天练什么', '明天练什么', '今天能不能上强度', '比赛还能去吗']
  for (const question of questions) said.push((await stopped.ask(question)).text)
  expect(said).toEqual(questions.map(() => expect.stringMatching(/^先不跑，.*停练/)))
  expect(draftsIn(await stopped.ask('明天给我加一节慢跑'))).toEqual([])
})

test('a card’s questions can be answered by typing, and a race that was entered leaves the calendar with its goal', async () => {
  const newcomer = await meet('newcomer')
  const agreed = { type: 'AI_DATA_PROCESSING', version: AI_CONSENT_VERSION, granted: true } as const
  decideConsent(newcomer.world, sampleId.newcomer, agreed)
  await newcomer.ask('帮我排个计划')
  expect(draftsIn(await newcomer.ask('一周能跑三天，周末时间多'))).toEqual([
    expect.objectContaining({ dayCount: 3 }),
  ])
  expect((await newcomer.ask('我只有晚上有空')).text).toContain('都在晚上')

  const { call, ask } = await meet('runner')
  const day = shiftDateKey(todayKey(), 100)
  const races = async () => {
    const { data } = await call<ScheduleData>('GET', `/schedule/query?dateFrom=${day}&dateTo=${day}`)
    return data.soloTrainSets.flatMap(({ details }) => details?.name ?? [])
  }
  const before = await races()
  const [kept] = (await ask(`${day} 报了杭州半马，帮我加上`))
    .of('tool.result')
    .map(({ result }) => JSON.parse(result))
  expect(kept).toMatchObject({ status: 'saved' })
  expect(await races()).toEqual([...before, '杭州半马'])
  await call('POST', `/ai/athlete-profile/goals/${kept.goalRef}/undo`, { previous: null })
  expect(await races()).toEqual(before)
})

test('a goal that was saved is taken back or put right by the next word', async () => {
  const { call, ask } = await meet('runner')
  const goal = async () => {
    const { data } = await call<{ raceGoals: Record<string, string>[] }>('GET', '/ai/athlete-profile')
    // Last spring’s bore the same name.
    return data.raceGoals.filter(({ targetRaceName }) => targetRaceName === '春季马拉松').at(-1)?.targetResult
  }
  const before = await goal()
  const said = [
    ['算了先别改，再看两周', before],
    ['算了', before],
    ['写错了，是 3 小时 8 分半', '3:08:30'],
    ['还是 312 吧', '3:12:00'],
  ] as const
  const kept: unknown[] = []
  for (const [word] of said) {
    await ask('目标改成 3:10')
    await ask(word)
    kept.push([word, await goal()])
    await ask(`目标改成 ${before}`)
  }
  expect(kept).toEqual(said)
})

test('he drafts what was named and nothing else, and leaves the team’s sessions where they are', async () => {
  const { ask } = await meet('runner')
  const drafts: object[] = []
  for (const question of ['膝盖疼怎么办', '帮我把早饭换成燕麦', '昵称改成小李', '哪天都行，随便改改'])
    drafts.push(...draftsIn(await ask(question)))
  expect(drafts).toEqual([])

  for (const name of ['captain', 'rentian'] as const) {
    const own = await meet(name)
    const due = ahead(glanceAt(own.world, sampleId[name], { question: '' })).find(isOfTeam)!
    const answer = await own.ask(`把 ${due.day} 的团课改到后一天`)
    expect(answer.text).toContain(due.session.name)
    expect(answer.text).toContain(name === 'captain' ? '「编辑」' : '「不参加」')
    expect(draftsIn(answer)).toEqual([])
  }
})

test('of a teammate he tells what the team may see, and says what he may not', async () => {
  const { url, ask } = await meet('captain')
  const question = '马思远半马最好成绩多少'
  expect((await ask(question)).text).toMatch(/^马思远半马最快 \d:\d\d:\d\d/)
  const mate = callsOf({ url }, 'masiyuan')
  await mate('PATCH', '/ai/athlete-profile', { shareBestEffortsWithTeam: false })
  expect((await ask(question)).text).toMatch(/^马思远没把成绩给你看/)
})

test('with books on the desk he quotes those, and looks at nothing else where the runner wants it so', async () => {
  const { call, one, ask } = await meet('runner')
  const keyed = async (title: string) => ({ sourceKind: 'LIBRARY', bookKey: await bookKeyOf(title) })
  const put = (source: object) => call<ConversationSource[]>('POST', `${one}/sources`, source)
  const question = '间歇最后一组总是垮，怎么办'

  const target = libraryMarkTarget(await bookKeyOf('口袋里的胶'), 0)
  await call('POST', '/reading/marks', { target, kind: 'BOLD', quote: '等饿了再吃' })
  const { data: marks } = await call<{ id: number; quote: string }[]>('GET', '/reading/marks/mine')
  await put(await keyed('组与组之间'))
  await put(await keyed('最后一圈想什么'))
  const { data: desk } = await put({ sourceKind: 'MARK', markId: marks[0]!.id })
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
  expect((await ask(question)).of('tool.call')).toEqual([])
  const compared = await ask(DESK_QUICK_ACTIONS[0]!.prompt)
  expect(compared.text).toMatch(/收，还是撑完？.*《组与组之间》：忽然慢了.*《最后一圈想什么》：累可以商量/s)
  const focused = await ask(question, { focusSourceId: desk[1]!.id })
  expect(focused.of('source.read').map(({ title }) => title)).toEqual(['最后一圈想什么'])

  await put(await keyed('先跑慢'))
  await put(await keyed('先跑慢'))
  expect((await put(await keyed('先跑慢'))).msg).toBe('too-many-sources')
})
