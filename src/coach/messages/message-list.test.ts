/*
 * Mounts the message list, and once a single answer, and checks what the runner can read there and
 * which events come out. The list tests build messages with `newMessage`, open the list through
 * `openList` and often change its props afterwards, as a parent would, to look at the same mounted
 * list again. Some content appears only after mounting, so its text is polled for before a test
 * goes on.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { newMessage } from '../conversation/records'
import { newTurn, reduceStreamEvent } from '../conversation/reduce'
import CoachAnswer from './CoachAnswer.vue'
import MessageList from './MessageList.vue'

const question = newMessage('user', '能跑吗？', { id: 'q1' })
/**
 * The part after the blank line offers a next question: the list turns 那骑车呢 into a button.
 */
const ANSWER = '先歇两天。\n\n可以接着问\n- 那骑车呢'

/**
 * Runs the events through the real reducer, so the list gets a turn as it is during streaming. The
 * call and its result share the id `a` and make one step. The turn began 8000 ms ago, hence 做了 1
 * 件事 and 用时 8 秒 in the test.
 */
function heard(text: string) {
  const events: [string, object][] = [
    ['tool.call', { id: 'a', name: 'listMyInjuries', arguments: '{}' }],
    ['tool.result', { id: 'a', name: 'listMyInjuries', result: '[]' }],
    ['message.delta', { content: text }],
  ]
  return events.reduce(
    (turn, [event, data]) => reduceStreamEvent(turn, { event, data, rawData: '' }, Date.now()),
    newTurn(Date.now() - 8000),
  )
}

/**
 * `props` is spread last, so a test can replace the default messages and conversation id.
 */
const openList = (props: Partial<InstanceType<typeof MessageList>['$props']> = {}) => {
  return mount(MessageList, { props: { messages: [question], conversationId: 1, ...props } })
}

test('the stored answer keeps the DOM elements of the streamed one, and suggests a next question', async () => {
  const list = openList({ streaming: heard(ANSWER) })
  await expect.poll(() => list.text()).toContain('先歇两天。')
  expect(list.text()).toContain('做了 1 件事 · 用时 8 秒')
  // The element itself is kept, not its text: a paragraph rendered anew would read the same but
  // fail the `toBe` below.
  const paragraph = list.get('[data-message-id="q1"] ~ div section p').element

  const answer = newMessage('assistant', ANSWER, { id: 'a1' })
  await list.setProps({ messages: [question, answer], streaming: null })
  expect(list.get('[data-message-id="a1"] p').element).toBe(paragraph)
  // The stored messages hold no tool call, so the step and its 8 seconds can only come from what
  // the list kept of the stream.
  expect(list.text()).toContain('做了 1 件事 · 用时 8 秒')

  await list
    .findAll('button')
    .find((button) => button.text() === '那骑车呢')!
    .trigger('click')
  expect(list.emitted('sendPrompt')).toEqual([['那骑车呢', { depth: 'deep' }]])
})

test('an answer can be rated, with a reason', async () => {
  // The answer is a table, which is why each rating below carries `contextKinds: ['table']`.
  const answer = newMessage('assistant', '| 组 | 配速 |\n|---|---|\n| 1 | 3:48 |', { id: 'a1' })
  const list = openList({ messages: [question, answer] })
  await list.get('[aria-label$="没有帮助"]').trigger('click')
  expect(list.emitted('saveFeedback')).toEqual([
    ['a1', 'DOWN', null, { reasonTags: [], contextKinds: ['table'] }],
  ])

  const feedback = {
    conversationId: 1,
    messageId: 'a1',
    rating: 'DOWN',
    comment: null,
    traceId: null,
    metadata: { source: 'ai-chat' },
  } as const
  await list.setProps({ feedbackByMessageId: { a1: feedback } })
  // Searches again on each call, because the reasons appear only once the saved rating has come
  // back as a prop.
  const reason = () => list.findAll('button').find((button) => button.text() === '图或表看不懂')
  await expect.poll(reason).toBeDefined()
  await reason()!.trigger('click')
  expect(list.emitted('saveFeedback')!.at(-1)).toEqual([
    'a1',
    'DOWN',
    null,
    { reasonTags: ['chart_unclear'], contextKinds: ['table'] },
  ])
})

test('a plan can be rated even if the coach sent it without any words', async () => {
  const name = 'draftPlanFromProvidedSessions'
  // Without text this message is no reply, so the turn has a card but no replies. The rating must
  // still find an id, and it takes that of the call, `a1`, not that of the tool result.
  const call = newMessage('assistant', '', { id: 'a1', toolCalls: [{ id: 'c', name, arguments: '{}' }] })
  const draft = newMessage('tool', '{"generatedPlanId":3}', { id: 't1', toolCallId: 'c', toolName: name })
  const list = openList({ messages: [question, call, draft] })
  expect(list.find('[aria-label="复制回复"]').exists()).toBe(false)
  await list.get('[aria-label$="没有帮助"]').trigger('click')
  expect(list.emitted('saveFeedback')![0]!.slice(0, 2)).toEqual(['a1', 'DOWN'])
})

test('a question without an answer can be asked again, but not in a read-only conversation', async () => {
  const list = openList()
  expect(list.text()).toContain('教练在看你的问题')
  // A date well in the past turns the same question from one the coach is still working on into
  // one without an answer.
  await list.setProps({ messages: [{ ...question, createdAt: '2026-01-01T08:00:00Z' }] })
  expect(list.text()).toContain('暂无回答')
  await list.findAll('button').at(-1)!.trigger('click')
  expect(list.emitted('retryReply')).toEqual([['empty']])
  await list.setProps({ readOnly: true })
  expect(list.text()).not.toContain('重试')
})

test('in a chat between people nothing can be said to the coach: his questions lead to his own page', async () => {
  const options = [{ id: 'yes', label: '可以跑了' }]
  const asked = {
    status: 'asked',
    cardId: 'c1',
    kind: 'CHOICE',
    questions: [{ id: 'doctor', label: '医生说可以跑了吗', type: 'SINGLE', options }],
  }
  const name = 'askAthlete'
  const card = newMessage('tool', JSON.stringify(asked), { id: 't1', toolCallId: 'c', toolName: name })
  const answer = newMessage('assistant', ANSWER, { id: 'a1' })
  const list = openList({ messages: [card, answer], isExcerpt: true })
  await expect.poll(() => list.findAll('button').map((button) => button.text())).toContain('到Orv教练页回答')
  expect(list.text()).toContain('先歇两天。')
  // 可以跑了 is in the label of the question as well as in its option, so this rules out both, besides
  // the suggested next question.
  expect(list.text()).not.toMatch(/可以跑了|那骑车呢/)
  await list.setProps({ isExcerpt: false })
  expect(list.text()).toContain('可以跑了')
})

test('in a chat between people, a picture is drawn where the coach’s words refer to it', async () => {
  const visual = {
    kind: 'form_forecast',
    chartKey: 'training-chart-form',
    data: { headline: '周日状态最好' },
  }
  // The image in the text points to `training-chart-form`, the `chartKey` of the visual. That
  // match puts the chart in place of the image.
  const answer = mount(CoachAnswer, {
    props: {
      content: '看图。\n\n![状态](training-chart-form)',
      charts: [{ kind: 'training_visualization', visual }],
    },
  })
  await expect.poll(() => answer.text()).toContain('周日状态最好')
})
