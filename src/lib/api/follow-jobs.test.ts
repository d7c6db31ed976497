/*
 * Runs `followJob` under fake timers against a pretend service. The request handler reads `job`
 * anew for each request, so a test changes the next answer by changing `job`. Events, statuses and
 * ends land in `onNews` in the order of the calls, and `news()` takes them out, so that a check
 * sees only what came since the last one. Tests advance the time by 0 to let answers arrive, or by
 * one pause to reach the next poll.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watchRequests } from '../../../tests/support/requests.ts'
import { followJob } from './follow-jobs'

/** What the service answers at the moment, and the requests that it got */
let job: { status: Response | object; events: Response | object[]; stream?: Response }
let requests: string[]
const onNews = vi.fn<(news: unknown) => void>()

const answerWith = (answer: Response | object) =>
  answer instanceof Response ? answer : Response.json({ code: 200, data: answer })

beforeEach(() => {
  vi.useFakeTimers()
  requests = []
  onNews.mockClear()
  watchRequests((line) => {
    requests.push(line)
    // Without a stream the 404 makes `followJob` fall back to polling for good.
    if (line.includes('/stream')) return job.stream ?? new Response(null, { status: 404 })
    return answerWith(line.endsWith('/status') ? job.status : job.events)
  })
})
afterEach(() => void vi.useRealTimers())

const follow = () =>
  followJob('7', {
    onEvents: (events) => onNews(events.map(({ id }) => id)),
    // Only the status text is kept here, while `onEnd` passes the whole object, so the two can be
    // told apart.
    onStatus: ({ status }) => onNews(status),
    onEnd: onNews,
  })
const nextRound = () => vi.advanceTimersByTimeAsync(3000)
const news = () => onNews.mock.calls.splice(0).map(([what]) => what)

test('a job’s events are reported once, and its end only after the last of them', async () => {
  job = { status: { status: 'RUNNING' }, events: [{ id: 3 }, { id: 4 }] }
  follow()
  await vi.advanceTimersByTimeAsync(0)
  expect(news()).toEqual([[3, 4], 'RUNNING'])

  job = { status: { status: 'finished' }, events: new Response(null, { status: 500 }) }
  await nextRound()
  // The job has ended, but its events couldn't be read, so the end is held back for another round.
  expect(news()).toEqual([])
  job.events = [{ id: 5 }]
  await nextRound()
  // The highest id reported so far is 4, and the failed read in between didn't change it.
  expect(requests.at(-1)).toBe('GET /jobs/7/events?afterSeq=4')
  expect(news()).toEqual([[5], { status: 'finished' }])
  const count = requests.length
  await nextRound()
  expect(requests).toHaveLength(count)
})

test('a job counts as ended if it is missing, but not if the service can’t be reached; a hidden page sends no requests', async () => {
  job = { status: new Response('<html>', { status: 200 }), events: [] }
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  follow()
  await nextRound()
  expect(requests).toEqual([])
  hidden.mockReturnValue(false)
  await nextRound()
  // The one request is for the status; as it can't be read, the events aren't requested.
  expect([requests.length, news()]).toEqual([1, []])
  job.status = new Response(null, { status: 404 })
  await nextRound()
  expect(news()).toEqual([null])
})

test('with `onRefused`, a job is no longer followed after three refusals; an unknown job counts as ended at once', async () => {
  const refusal = (msg: string) => ({
    // A getter, because each poll needs a new `Response`: a body can be read only once.
    get status() {
      return Response.json({ code: 400, msg })
    },
    events: [],
  })
  job = refusal('permission-denied')
  const refused = vi.fn<(failure: unknown) => void>()
  followJob('7', { onEvents: onNews, onEnd: onNews, onRefused: refused })
  for (let round = 0; round < 5; round++) await nextRound()
  // The polls at 0, 3 and 6 seconds are refused, and the third refusal ends the following, so the
  // remaining rounds send nothing.
  expect([refused.mock.calls.length, requests.length, news()]).toEqual([1, 3, []])

  job = refusal('job-not-found')
  followJob('7', { onEvents: onNews, onEnd: onNews, onRefused: refused })
  await nextRound()
  expect([refused.mock.calls.length, news()]).toEqual([1, [null]])
})

/** A stream that sends what the test says */
function openStream() {
  let line!: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      line = controller
    },
  })
  // Belongs to the current `job`, so a test must assign `job` before it opens the stream.
  job.stream = new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
  return {
    close: () => line.close(),
    say: async (frame: string) => {
      // The blank line completes the event; without it the reader would go on waiting.
      line.enqueue(new TextEncoder().encode(`${frame}\n\n`))
      await vi.advanceTimersByTimeAsync(0)
      return news()
    },
  }
}

test('events of the stream are reported at once, and may come in several forms', async () => {
  job = { status: { status: 'QUEUED' }, events: [{ id: 3 }] }
  const { say } = openStream()
  follow()
  await vi.advanceTimersByTimeAsync(0)
  expect(news()).toEqual([[3], 'QUEUED'])
  expect(requests.at(-1)).toBe('GET /jobs/7/stream?afterSeq=3')

  // Neither this nor the next two frames may end the listening, or the status and event 3 would be
  // read and reported again.
  expect(await say(': still there')).toEqual([])
  expect(await say('event: ping\ndata: {"stage":"x"}')).toEqual([])
  expect(await say('data: no json')).toEqual([])
  // The frame names no status, but progress in a queued job means that it is running.
  expect(await say('id: 4\nevent: progress\ndata: {"stage":"x"}')).toEqual([[4], 'RUNNING'])
  // An event without an id doesn't take over the previous id.
  expect(await say('event: progress\ndata: {"eventType":"a.b.c","status":"FINISHED"}')).toEqual([[null]])
  // Outdated, since the job is already running, and therefore dropped.
  expect(await say('event: status\ndata: {"status":"queued"}')).toEqual([])
  // An id may be text under another name; the bare 7 is no event and is left out.
  expect(await say('data: [{"id":5},{"eventId":"6"},7]')).toEqual([[5, 6]])
  expect(await say('data: {"status":"CANCEL_REQUESTED","events":[{"id":8}]}')).toEqual([
    [8],
    'CANCEL_REQUESTED',
  ])

  // The frame below says that the job failed, but the end is taken from the status, which is
  // requested again.
  job = { status: { status: 'SUCCEEDED', resultId: 9 }, events: [] }
  expect(await say('event: failed\ndata: {}')).toEqual([{ status: 'SUCCEEDED', resultId: 9 }])
})

test.each([
  ['closes without saying how the job ended', (stream: ReturnType<typeof openStream>) => stream.close()],
  ['reports an error', ({ say }: ReturnType<typeof openStream>) => say('event: error\ndata: {"msg":"busy"}')],
  ['says it is done', ({ say }: ReturnType<typeof openStream>) => say('data: [DONE]')],
  ['falls silent', () => vi.advanceTimersByTimeAsync(42_000)],
])('after a stream that %s, the job is polled until it has ended', async (_, breakOff) => {
  job = { status: { status: 'RUNNING' }, events: [] }
  const stream = openStream()
  follow()
  await nextRound()
  // Status, events and stream; while the stream is open, the pause passes without a poll.
  expect(requests).toHaveLength(3)
  await breakOff(stream)
  await vi.advanceTimersByTimeAsync(0)
  // The status and the events are read once more as soon as the stream is over. For the silent
  // one, 3 + 42 seconds make up the 45 that are allowed.
  expect(requests).toHaveLength(5)
  news()
  job.status = { status: 'CANCELLED' }
  await nextRound()
  expect(news()).toEqual([{ status: 'CANCELLED' }])
})
