/*
 * Runs the card of a chart that is still being drawn against a faked server and a faked clock.
 * Each test sets the server's answer, mounts the card, moves the time on and reads the text. The
 * number of requests shows whether the card still asks.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watchRequests } from '../../../../tests/support/requests.ts'
import { markSignedIn, markSignedOut } from '@/lib/session'
import { MESSAGE_CONTEXT, type MessageContext } from '../../messages/context'
import PendingChartCard from './PendingChartCard.vue'

/**
 * Called anew for each request, so a test can change the answer while the card is waiting.
 */
let answer: () => Response
let asked: number
const told = (data: object) => () => Response.json({ code: 200, data })
/**
 * The refusal is in the body; the HTTP status itself is still 200.
 */
const refused = (msg: string) => () => Response.json({ code: 400, msg, data: null })

beforeEach(() => {
  // Has to come before the card is mounted, or its timers would run on the real clock.
  vi.useFakeTimers()
  markSignedIn(1)
  asked = 0
  watchRequests(() => {
    asked += 1
    return answer()
  })
})
afterEach(() => {
  markSignedOut()
  vi.useRealTimers()
})

const showCard = () =>
  mount(PendingChartCard, {
    props: { data: { jobId: '0123456789abcdef', tool: 'spawnChartBuilder' } },
    global: { provide: { [MESSAGE_CONTEXT as symbol]: { conversationId: 3 } as MessageContext } },
  })
/**
 * The async variant lets the promises of the requests settle between the timers, so answers arrive
 * while time passes.
 */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

test('the card keeps asking for the chart after a failure, and in the end says why there is none', async () => {
  answer = refused('model-busy')
  const card = showCard()
  await wait(3)
  expect(card.text()).toBe('绘图中')
  answer = told({ status: 'working', result: null })
  await wait(10)
  // 3 seconds under the failing answer and 10 under this one make 13: the failure doesn't restart
  // the count.
  expect(card.text()).toBe('绘图中 · 13 秒')
  const skipped = { kind: 'training_visualization_skipped', reason: 'chart-builder-empty-chart' }
  answer = told({ status: 'done', result: JSON.stringify(skipped) })
  await wait(3)
  expect(card.text()).toBe('缺少对应数据，未生成图表')
  const before = asked
  await wait(30)
  expect(asked).toBe(before)
})

// These answers are final, unlike 'model-busy' above, after which the card goes on asking.
test.each([
  ['仅对话发起人可见', refused('permission-denied')],
  ['生成中断，可重试', told({ status: 'lost', result: null })],
  ['生成中断，可重试', () => new Response(null, { status: 404 })],
])('if the card can’t get the chart, it stops asking and says “%s”', async (text, given) => {
  answer = given
  const card = showCard()
  await wait(1)
  expect(card.text()).toBe(text)
  const before = asked
  await wait(30)
  expect(asked).toBe(before)
})

test('the card stops waiting after eight minutes', async () => {
  answer = told({ status: 'working', result: null })
  const card = showCard()
  // Eight minutes are 480 seconds; two more let the card get past the limit.
  await wait(482)
  expect(card.text()).toBe('生成耗时较长，请稍后刷新查看')
})
