// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast as sonner } from 'vue-sonner'
import { markToastHostReady } from '../toast'
import { RequestError, type FailureKind, type SentRequest } from './request-error'
import {
  classifyTransportFailure,
  describeRequestFailure,
  isServiceUpgrading,
  notifyTransportError,
  requestRoutePattern,
  shouldRetryRequest,
  suppressNetworkToast,
  toastFailure,
} from './transport'
import { useWrite } from './write'

/**
 * Written out here instead of imported from `transport`, so that a changed text there makes a test
 * fail.
 */
const UPGRADING = '应用正在升级，请稍后重试。'
const NO_NETWORK = '网络不可用，请恢复连接后重试'
const TIMEOUT = '请求超时，请稍后重试'

/**
 * `transport` keeps its probe and the times of its last toasts in module variables that no test
 * can reset. Both are compared with `Date.now()` and count for 5000 ms, so the tests share a clock
 * too.
 */
let now = Date.parse('2026-03-01T08:00:00Z')
beforeEach(() => {
  // A minute later, the toasts and the probe of the previous test no longer count.
  now += 60_000
  vi.useFakeTimers({ now })
  markToastHostReady()
})
afterEach(() => {
  vi.useRealTimers()
})

type Asked = Partial<SentRequest>

/**
 * The defaults describe the request most likely to be retried: a GET of a path that isn't polled,
 * with exactly the usual timeout of 10,000 ms. `asked` replaces single fields, so a row of a table
 * shows just what differs.
 */
function failure(kind: FailureKind, asked: Asked = {}, answer?: { status: number; body?: unknown }) {
  const error = new RequestError(kind, undefined, answer)
  error.request = { path: '/schedule/query', method: 'GET', timeout: 10_000, ...asked }
  return error
}
const timedOut = (asked?: Asked) => failure('timeout', asked)
const unreachable = (asked?: Asked) => failure('network', asked)
const refused = (status: number, asked?: Asked, body?: unknown) => failure('refused', asked, { status, body })

// The rows with `false` each break one condition: 500 isn't a gateway's status, 30,000 ms is more
// than the usual timeout, and `/jobs/17/status` becomes `/jobs/:id/status`, which counts as
// background without any flag.
test.each<[retried: boolean, string, RequestError]>([
  [true, 'a read that timed out', timedOut()],
  [true, 'a read without a network', unreachable()],
  [true, 'a read to which a gateway answered 503', refused(503)],
  [false, 'a read that was already retried', refused(503, { klvrRetried: true })],
  [false, 'a failure of the service itself', refused(500)],
  [false, 'a write', refused(503, { method: 'POST' })],
  [false, 'a read that may take long', timedOut({ timeout: 30_000 })],
  [false, 'a background read', unreachable({ klvrBackground: true })],
  [false, 'a poll', unreachable({ path: '/jobs/17/status' })],
])('`shouldRetryRequest` returns %s for %s', (retried, _, error) => {
  expect(shouldRetryRequest(describeRequestFailure(error))).toBe(retried)
})

/** Answers the two requests of the probe. The first answer is for the one with CORS. */
function gateway(...answers: (number | 'opaque' | 'fails' | 'hangs')[]) {
  return vi.spyOn(globalThis, 'fetch').mockImplementation((_, init) => {
    // An answer left out counts as a failure. `gateway(200)` is therefore enough for a service
    // that is there, because a readable answer with CORS decides alone.
    const answer = answers[init?.mode === 'cors' ? 0 : 1] ?? 'fails'
    if (answer === 'fails') return Promise.reject(new TypeError('Failed to fetch'))
    if (answer === 'hangs') {
      // Settles only when `askGateway` aborts it after 2500 ms, which makes the answer `late`
      // instead of `failed`.
      return new Promise((_resolve, reject) =>
        init!.signal!.addEventListener('abort', () => reject(new Error())),
      )
    }
    const response = new Response(null, answer === 'opaque' ? {} : { status: answer })
    // The constructor can't create an opaque response, so the type is laid over the instance. The
    // status remains 200, so the verdict comes from the type alone.
    if (answer === 'opaque') Object.defineProperty(response, 'type', { value: 'opaque' })
    return Promise.resolve(response)
  })
}

async function classify(...errors: RequestError[]) {
  // Not awaited yet: the probe waits on fake timers, and would never end before they are advanced.
  // It needs 3000 ms at most, 500 before the requests and 2500 until they are aborted, so 4000 are
  // enough.
  const classified = Promise.all(errors.map(classifyTransportFailure))
  await vi.advanceTimersByTimeAsync(4000)
  await classified
}

// With CORS, the status decides. Without a readable answer, an opaque one still proves that a
// gateway is there, and two quick failures count as an upgrade too. One request that hangs is
// enough to make it a network problem.
test.each([
  [true, [503, 200]],
  [false, [200, 'fails']],
  [true, ['fails', 'opaque']],
  [true, ['fails', 'fails']],
  [false, ['hangs', 'hangs']],
  [false, ['fails', 'hangs']],
] as const)(
  '`isServiceUpgrading` returns %s if the two requests of the probe end with %j',
  async (upgrading, answers) => {
    gateway(...answers)
    const error = unreachable()
    await classify(error)
    expect(isServiceUpgrading(error)).toBe(upgrading)
  },
)

async function toastsAfter(raise: () => void) {
  for (const { id } of sonner.getToasts()) sonner.dismiss(id)
  raise()
  // General toasts wait for a timer without a delay, so that `suppressNetworkToast` can still stop
  // them. Advancing by 0 ms runs that timer.
  await vi.advanceTimersByTimeAsync(0)
  await vi.dynamicImportSettled()
  return sonner.getToasts().map((toast) => ('title' in toast ? toast.title : ''))
}

// The gateway answers 200 here, so no probe speaks for an upgrade. The usual timeout counts as one
// without a probe, and the write's 503 does by its status; a code in the body takes that meaning
// away.
test.each<[string, string[], RequestError]>([
  ['a read with the usual timeout that timed out', [UPGRADING], timedOut()],
  ['a read with a longer timeout that timed out', [TIMEOUT], timedOut({ timeout: 30_000 })],
  ['a write to which a gateway answered 503', [UPGRADING], refused(503, { method: 'POST' })],
  ['a 503 with a code of the service', [], refused(503, {}, { msg: 'explain-unavailable' })],
  ['a missing network', [NO_NETWORK], unreachable()],
  ['a failure of the service itself', [], refused(500)],
  ['a background read', [], unreachable({ klvrBackground: true })],
])('the toasts for %s are %j', async (_, texts, error) => {
  gateway(200)
  await classify(error)
  expect(await toastsAfter(() => notifyTransportError(error))).toEqual(texts)
})

test('a burst of failures causes one probe of the gateway and one toast', async () => {
  const requests = gateway('fails', 'fails')
  const burst = Array.from({ length: 10 }, () => unreachable())
  await classify(...burst)
  // The first failure starts the pause of 5000 ms, so the other nine show nothing.
  expect(await toastsAfter(() => burst.forEach((error) => notifyTransportError(error)))).toEqual([UPGRADING])
  // One probe consists of two requests, with and without CORS. All ten failures arrive before it
  // has finished, and share it.
  expect(requests).toHaveBeenCalledTimes(2)
})

test('a failed change is reported once: by a toast about the network, by its own toast, or by its form', async () => {
  gateway(200)
  const failures = [unreachable(), refused(500)]
  await classify(...failures)
  // For the missing network, `toastFailure` finds the id of the general toast and adds none. A 500
  // has no general toast, so its own text appears.
  const toasts = await toastsAfter(() => {
    for (const failure of failures) {
      notifyTransportError(failure)
      toastFailure(failure, '删除失败')
    }
  })
  expect(toasts).toEqual([NO_NETWORK, '删除失败'])

  // Without this jump, the pause after the last network toast would keep the list empty, and the
  // test would pass even if `suppressNetworkToast` did nothing.
  vi.setSystemTime(Date.now() + 60_000)
  const ofForm = unreachable()
  expect(
    await toastsAfter(() => {
      notifyTransportError(ofForm)
      suppressNetworkToast(ofForm)
    }),
  ).toEqual([])
})

test('the toast about a failed attempt disappears when the next attempt succeeds', async () => {
  let isThere = false
  // Reports the failure to `transport` before throwing it, so that `useWrite` gets an error that
  // was already announced.
  async function send() {
    if (isThere) return { code: 200, data: 1 }
    const error = unreachable()
    notifyTransportError(error)
    throw error
  }
  const { write } = useWrite(send, { failed: '保存失败' })
  // The second failure follows so soon that only `useWrite` shows a toast, with the same text.
  for (const _ of [1, 2]) {
    isThere = false
    expect(await toastsAfter(write)).toEqual([NO_NETWORK])
    isThere = true
    await write()
    await vi.dynamicImportSettled()
    expect(sonner.getToasts()).toEqual([])
  }
})

// Adjacent ids are both replaced because the pattern leaves the slash after an id for the next
// match. A UUID has 27 characters after its first dash, the minimum that the pattern asks for. A
// share token looks like no id, so the segment before it gives it away.
test.each([
  ['/statistic/train/123/series?x=1', '/statistic/train/:id/series'],
  ['/jobs/12/34', '/jobs/:id/:id'],
  ['/ai/plans/0b7e2c1a-33f0-4a52-9d0e-1f2a3b4c5d6e', '/ai/plans/:id'],
  ['/share-links/9f3kQ/join-team-plan', '/share-links/:token/join-team-plan'],
  [undefined, 'unknown'],
])('the path %s is reported as %s', (path, pattern) => {
  expect(requestRoutePattern(path)).toBe(pattern)
})
