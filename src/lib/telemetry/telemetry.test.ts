/*
 * Tests the telemetry module from outside, with a fake clock, a fake service and the queue in
 * `localStorage`. Before each test the module is loaded afresh, so no queue, session or switch
 * held in its memory carries over. `connect` gives it a request function that answers the config
 * path from `service.config` and records the events of any other request in `batches`. Tests track
 * events, move the clock and compare what arrived with what is still stored. `service` is read at
 * the time of each request, so a test may change it before or after connecting.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { hashFraction } from './view-load'
import type { AnalyticsEvent } from './events'

/**
 * Has to equal the key that the module uses: with another one, `stored()` would be empty
 * everywhere, and the tests that expect an empty queue would prove nothing.
 */
const QUEUE_KEY = 'klvr_analytics_queue_v1'

let telemetry: typeof import('.')
/** The events that the service received, batch by batch */
let batches: AnalyticsEvent[][]
/**
 * `status` is called once per batch and may return a promise, which keeps that request open until
 * the promise resolves.
 */
let service: { config: object; status: () => number | Promise<number> }

beforeEach(async () => {
  // Comes before the import, so that anything the module reads or schedules while loading already
  // uses the fake clock.
  vi.useFakeTimers({ now: Date.parse('2026-03-01T08:00:00Z') })
  vi.resetModules()
  telemetry = await import('.')
  batches = []
  service = { config: { enabled: true }, status: () => 200 }
})

async function connect() {
  telemetry.connectTelemetry(async (path, { body }) => {
    if (path === '/events/config') return Response.json({ code: 200, data: service.config })
    // Recorded before the status is known, so `batches` counts attempts, including those that the
    // service refuses or fails to answer well.
    batches.push(JSON.parse(String(body)).events)
    return new Response(null, { status: await service.status() })
  })
  // Moves no time, but lets the config answer get through its promises before the test goes on.
  await vi.advanceTimersByTimeAsync(0)
}

const received = () => batches.flat()
/**
 * A missing key and an empty list both give `[]`; a test that must tell them apart reads the key
 * itself.
 */
const stored = () => JSON.parse(localStorage.getItem(QUEUE_KEY) ?? '[]') as AnalyticsEvent[]
const trackTimes = (count: number) => {
  for (let index = 0; index < count; index += 1) telemetry.trackEvent('panel_opened', { panel: `p${index}` })
}

test('events wait until the service says that it wants them, and have only the properties allowed for their names', async () => {
  telemetry.setAnalyticsUserId(7)
  // Tracked before connecting, so it has to wait in the queue. Of its three properties only `view`
  // may arrive.
  telemetry.trackEvent('view_entered', { view: 'home', token: 'secret', source: { deep: 'secret' } })
  await connect()
  telemetry.trackEvent('share_completed', { kind: 'activity', withRoute: true, subjectId: null })
  await vi.advanceTimersByTimeAsync(10_000)

  expect(received()).toMatchObject([
    { name: 'view_entered', view: 'home', userId: 7, platform: 'web', schemaVersion: 1 },
    { name: 'share_completed', view: 'home', props: { kind: 'activity', withRoute: true, subjectId: null } },
  ])
  // `toMatchObject` above ignores additional properties; only this exact comparison shows that
  // `token` and `source` are gone.
  expect(received()[0]!.props).toEqual({ view: 'home' })
  expect(stored()).toEqual([])
})

test.each([
  ['the service wants no events', () => (service.config = { enabled: false })],
  ['the runner has switched telemetry off', () => telemetry.setAnalyticsEnabled(false)],
  ['the app’s privacy notice is not accepted yet', () => vi.stubGlobal('androidBridge', {})],
])('no event is stored or sent while %s', async (_, forbid) => {
  // Runs before `connect`, because the first case changes the config that the service is about to
  // return.
  forbid()
  await connect()
  // Thirty is more than the 20 events named in the next test, so sending because of the number is
  // covered as well as sending after a delay.
  trackTimes(30)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([received(), stored()]).toEqual([[], []])
})

test('fewer than 20 events aren’t sent immediately, and no batch has more than a hundred', async () => {
  await connect()
  trackTimes(19)
  await vi.advanceTimersByTimeAsync(0)
  expect(batches).toEqual([])
  // Makes 19 + 150 = 169 events, too many for one batch of 100, so the limit is really put to the
  // test.
  trackTimes(150)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(received()).toHaveLength(169)
  expect(Math.max(...batches.map((batch) => batch.length))).toBeLessThanOrEqual(100)
})

test.each([
  ['refused is sent once and dropped', 400, 1, 0],
  ['answered with a server error is sent again and kept', 503, 2, 3],
  ['answered with "too many requests" is sent again and kept', 429, 2, 3],
])('a batch that is %s', async (_, status, attempts, kept) => {
  service.status = () => status
  await connect()
  trackTimes(3)
  // Long enough for the first attempt and one repetition, but not for a third. The three events
  // must then be stored once each, not once per attempt.
  await vi.advanceTimersByTimeAsync(11_000)
  expect(batches).toHaveLength(attempts)
  expect(stored()).toHaveLength(kept)
})

test('events that happen while a batch is being sent follow in the next batch', async () => {
  // This timer is fake too, so the answer comes 15 seconds after the request on the test's clock.
  service.status = () => new Promise((resolve) => setTimeout(() => resolve(200), 15_000))
  await connect()
  trackTimes(2)
  await vi.advanceTimersByTimeAsync(11_000)
  // The first batch has left by now and is still unanswered. The sizes 2 and 1 show that this
  // event neither joins it nor causes its events to be sent again.
  trackTimes(1)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(batches.map((batch) => batch.length)).toEqual([2, 1])
})

test('the service gets the share of visits that it wants, with all events of each visit', async () => {
  service.config = { enabled: true, sampleRate: 0.25 }
  await connect()
  for (let visit = 0; visit < 200; visit += 1) {
    trackTimes(3)
    // The long pause makes the next round a new visit; the exact count of three events per session
    // id below depends on that.
    await vi.advanceTimersByTimeAsync(31 * 60_000)
  }
  const sessions = received().map(({ sessionId }) => sessionId)
  const reportedIds = [...new Set(sessions)]
  // Repeats the module's choice: a visit is in the sample if the hash of its session id is below
  // the rate.
  expect(reportedIds.every((id) => hashFraction(id) < 0.25)).toBe(true)
  expect(sessions).toHaveLength(3 * reportedIds.length)
  // About 200 × 0.25 = 50 visits are expected; the low bound leaves room for chance but rules out
  // an empty sample.
  expect(reportedIds.length).toBeGreaterThan(10)
})

test('switching telemetry off while a batch is being sent deletes all stored events', async () => {
  await connect()
  // Switches telemetry off after the batch has arrived but before its answer, when the module
  // still has to deal with the events it sent.
  service.status = () => {
    telemetry.setAnalyticsEnabled(false)
    return 200
  }
  trackTimes(25)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(batches).toHaveLength(1)
  // Reads the key directly, since the key itself must be gone, not just hold an empty list.
  expect(localStorage.getItem(QUEUE_KEY)).toBeNull()
})

test('of the events that an earlier page left unsent, the newest 500 are sent', async () => {
  const events = Array.from({ length: 800 }, (_, index) => ({
    clientEventId: String(index),
    name: 'panel_opened',
    props: {},
    appVersion: '',
    sessionId: '',
    deviceId: '',
  }))
  // The last entry is no event. It must be skipped without taking one of the 500 places: ids 300
  // to 799 all have to arrive, in order.
  localStorage.setItem(QUEUE_KEY, JSON.stringify([...events, 'damaged']))
  await connect()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(received().map(({ clientEventId }) => Number(clientEventId))).toEqual(
    Array.from({ length: 500 }, (_, index) => index + 300),
  )
})

test('a request that succeeds at the second attempt is reported with both attempts and as a whole', async () => {
  await connect()
  // Has a key in the path and a secret in the query; neither may appear in a report.
  const request = { url: '/ai/share/abc123?key=secret', method: 'get' }
  telemetry.recordApiAttempt(telemetry.beginApiAttempt(request), { outcome: 'network_error', retry: true })
  // The pause between the attempts. Both attempts take no time on the fake clock, so the whole
  // request lasts exactly these 600 ms.
  await vi.advanceTimersByTimeAsync(600)
  telemetry.recordApiAttempt(telemetry.beginApiAttempt(request), {
    outcome: 'success',
    status: 200,
    requestId: 'x'.repeat(97),
  })
  await vi.advanceTimersByTimeAsync(10_000)

  const reports = received().map(({ props }) => props)
  expect(reports).toMatchObject([
    { scope: 'attempt', outcome: 'retry', attemptNo: 1 },
    { scope: 'attempt', outcome: 'success', attemptNo: 2, retryCount: 1 },
    { scope: 'logical', outcome: 'success', totalDurationMs: 600 },
  ])
  expect(new Set(reports.map(({ operationId }) => operationId)).size).toBe(1)
  expect(new Set(reports.map(({ endpoint }) => endpoint))).toEqual(new Set(['/ai/share/:key']))
  expect(JSON.stringify(reports)).not.toMatch(/secret|abc123|xxx/)
})

test('records above the limit per minute are only counted, not sent', async () => {
  await connect()
  // All 185 records fall within 18.5 seconds, hence within one limit period: 180 are sent and 5
  // counted.
  for (let index = 0; index < 185; index += 1) {
    telemetry.emitSampledTelemetry('view_block_finished', { outcome: 'error' })
    await vi.advanceTimersByTimeAsync(100)
  }
  // Lets the minute run out. The next record is then sent again, preceded by the report of the 5
  // dropped ones: 180 + 2 = 182.
  await vi.advanceTimersByTimeAsync(60_000)
  telemetry.emitSampledTelemetry('view_block_finished', { durationMs: 1600 })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(received()).toHaveLength(182)
  expect(received().slice(-2)).toMatchObject([
    { name: 'analytics_queue_overflow', props: { droppedCount: 5 } },
    { name: 'view_block_finished', props: { sampleRate: expect.any(Number) } },
  ])
})

// With `Math.imul` returning 0, `hashFraction` gives 0 for any text that isn't empty, which is
// below every positive rate.
test('loading part of a view again cancels the earlier load, and a view that returns reports its loaded parts as cached', async () => {
  await connect()
  // Puts every record into the sample.
  vi.spyOn(Math, 'imul').mockReturnValue(0)
  let startSpan!: ReturnType<typeof telemetry.useRequestSpans>
  const shown = ref(true)
  const Activity = defineComponent(() => {
    startSpan = telemetry.useRequestSpans()
    return () => h('p')
  })
  // `KeepAlive` keeps the component's instance while it is hidden, so it is deactivated and
  // activated again instead of being created anew.
  mount(() => h(KeepAlive, () => (shown.value ? h(Activity) : null)))

  const older = startSpan('activity_detail')
  const newer = startSpan('activity_detail', { cacheStatus: 'network' })
  // The second `startSpan` for the same block has already canceled this one, so ending it must not
  // add a record.
  older.end()
  newer.end()
  startSpan('together_run').end('error')
  await vi.advanceTimersByTimeAsync(300)
  // Left open on purpose, so that hiding the view has something to cancel.
  startSpan('laps')
  shown.value = false
  // Without this wait both changes of `shown` would fall into one render, and the component would
  // never be deactivated.
  await nextTick()
  shown.value = true
  await vi.advanceTimersByTimeAsync(11_000)

  const outcomes = received().map(({ props }) => [
    props.block,
    props.outcome,
    props.reason ?? props.cacheStatus,
  ])
  // The error precedes the ready record although its span ended later. On return only
  // `activity_detail` is reported as cached, as the other two blocks never finished loading.
  expect(outcomes).toEqual([
    ['activity_detail', 'canceled', 'superseded'],
    ['together_run', 'error', undefined],
    ['activity_detail', 'ready', 'network'],
    ['laps', 'canceled', 'deactivated'],
    ['activity_detail', 'ready', 'cache'],
  ])
})
