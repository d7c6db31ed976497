import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watchRequests } from '../../../tests/support/requests.ts'
import { followJob } from './follow-jobs'

/** What the service answers by now, and what it was asked */
let job: { status: Response | object; events: Response | object[] }
let asked: string[]
const told = vi.fn<(news: unknown) => void>()

const answerWith = (answer: Response | object) =>
  answer instanceof Response ? answer : Response.json({ code: 200, data: answer })

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  told.mockClear()
  watchRequests((line) => {
    asked.push(line)
    return answerWith(line.endsWith('/status') ? job.status : job.events)
  })
})
afterEach(() => void vi.useRealTimers())

const follow = () => followJob('7', { onEvents: told, onEnd: told })
const nextRound = () => vi.advanceTimersByTimeAsync(3000)
const news = () => told.mock.calls.splice(0).map(([what]) => what)

test('events are told once, and the end only after the last of them', async () => {
  job = { status: { status: 'RUNNING' }, events: [{ id: 3 }, { id: 4 }] }
  follow()
  await vi.advanceTimersByTimeAsync(0)
  expect(news()).toEqual([[{ id: 3 }, { id: 4 }]])

  job = { status: { status: 'finished' }, events: new Response(null, { status: 500 }) }
  await nextRound()
  expect(news()).toEqual([])
  job.events = [{ id: 5 }]
  await nextRound()
  expect(asked.at(-1)).toBe('GET /jobs/7/events?afterSeq=4')
  expect(news()).toEqual([[{ id: 5 }], { status: 'finished' }])
  const count = asked.length
  await nextRound()
  expect(asked).toHaveLength(count)
})

test('a job that is gone has ended, one out of reach has not, and a hidden page asks nothing', async () => {
  job = { status: new Response('<html>', { status: 200 }), events: [] }
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  follow()
  await nextRound()
  expect(asked).toEqual([])
  hidden.mockReturnValue(false)
  await nextRound()
  expect([asked.length, news()]).toEqual([1, []])
  job.status = new Response(null, { status: 404 })
  await nextRound()
  expect(news()).toEqual([null])
})
