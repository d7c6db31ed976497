/*
 * Checks how requests fail, repeat, share and time out, by sending them through the real request
 * functions. Before each test the sample service is started and a runner signed in; then `sent`
 * and `answer` are reset and a watcher is set up that logs requests and can answer in place of the
 * service. A test shapes the service with `sample` or sets `answer`, makes calls, and compares
 * their outcome with the log. Tests about timeouts put fake timers in place before the request
 * begins, because a timer that already runs would keep real time.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signPageInAs } from '../../../tests/support/client.ts'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { authApi } from '../api/account'
import { trainingCalendarExportApi } from '../api/calendar-exports'
import { dropCsrfToken } from './csrf'
import { resolveErrorText } from './errors'
import { setAiConsentRequiredHandler, sharedRead } from './http'
import { backgroundOptions, download, get, post, remove, uploadTimeoutMs } from './requests'
import { beginSessionTransition, runnerId } from '../session'

let id: number
/**
 * Tells the service how to behave next. These posts don't appear in the `sent` lists expected
 * below.
 */
const sample = (path: string, settings: object = {}) => post(`/sample/${path}`, settings)
const rename = (nickname: string) => authApi.updateUser(id, { nickname })

/** Such as "GET /user/1001" */
let sent: string[]
/** If set, its answer replaces that of the service. */
let answer: ((request: RequestInit) => Response) | undefined

// The watcher starts after signing in, so `sent` begins empty and holds what the test itself
// causes.
beforeEach(async () => {
  await startService()
  id = await signPageInAs('runner')
  sent = []
  answer = undefined
  watchRequests((line, request) => {
    sent.push(line)
    return answer?.(request)
  })
})

test('a read that fails with the status 503 is retried, a write isn’t', async () => {
  await sample('refuse', { path: '/user/*', status: 503, times: 1 })
  expect(await authApi.getUser(id)).toMatchObject({ code: 200 })

  // The refusal above was used up by the first read, so the write needs its own. A repeated write
  // would get through and show up as a second PUT.
  await sample('refuse', { path: '/user/*', status: 503, times: 1 })
  await expect(rename('新名字')).rejects.toMatchObject({ status: 503 })
  expect(sent).toEqual([`GET /user/${id}`, `GET /user/${id}`, `PUT /user/${id}`])
})

test('signing out during the pause before the retry ends the read', async () => {
  answer = () => {
    // 100 ms falls within the pause of 600 ms. `send` compares the session epoch after the pause
    // and throws before a second attempt, so one request is logged.
    setTimeout(beginSessionTransition, 100)
    return new Response(null, { status: 503 })
  }
  await expect(authApi.getUser(id)).rejects.toThrow('stale-session-request')
  expect(sent).toHaveLength(1)
})

test('a caller can still cancel a read during its retry', async () => {
  await sample('refuse', { path: '/user/*', status: 503, times: 1 })
  // The first attempt is refused, and the second is held for 200 ms, which leaves time to cancel
  // it while it runs.
  await sample('delay', { path: '/user/*', ms: 200 })
  const caller = new AbortController()
  const read = get(`/user/${id}`, { signal: caller.signal })
  await expect.poll(() => sent).toHaveLength(2)
  caller.abort()
  await expect(read).rejects.toMatchObject({ kind: 'canceled' })
})

test('writes share one CSRF token, and get a new one after a refusal', async () => {
  // Without this, a token left from the setup could serve both writes, and the count would be 0
  // instead of 1.
  dropCsrfToken()
  const fetched = vi.spyOn(globalThis, 'fetch')
  const tokens = () => fetched.mock.calls.filter(([url]) => String(url).endsWith('/auth/csrf')).length
  await Promise.all([rename('甲'), rename('乙')])
  expect(tokens()).toBe(1)
  await sample('stale-csrf')
  // The 403 makes `takeFailure` drop the token, but the write isn't repeated. The next write finds
  // no token and fetches the second one.
  await expect(rename('丙')).rejects.toMatchObject({ status: 403 })
  expect(await rename('丁')).toMatchObject({ data: { nickname: '丁' } })
  expect(tokens()).toBe(2)
})

test('a write whose CSRF token never comes fails like one without a network', async () => {
  vi.useFakeTimers()
  // This fetch never answers and rejects only when its signal aborts, so the write depends on the
  // time limit for the token.
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) =>
        init!.signal!.addEventListener('abort', () => reject(new Error('aborted'))),
      ),
  )
  dropCsrfToken()
  // The failure is caught here at once, because it arrives while the clock is being advanced,
  // before anything awaits `write`.
  const write = rename('甲').catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(15_000)
  vi.useRealTimers()
  expect(await write).toMatchObject({ message: 'csrf-unavailable', kind: 'network' })
})

test('a refusal because of missing AI consent reaches the caller and the registered handler', async () => {
  const ask = vi.fn<() => void>()
  setAiConsentRequiredHandler(ask)
  await sample('refuse', { path: '/user/*', msg: 'ai-consent-required' })
  expect(await authApi.getUser(id)).toMatchObject({ msg: 'ai-consent-required' })
  expect(ask).toHaveBeenCalledOnce()
})

test('identical reads share a request until something is written', async () => {
  const read = () => sharedRead('user', id, () => authApi.getUser(id))
  const early = [read(), read()]
  const write = rename('甲')
  // Waits until the PUT is on its way, so that the last read comes after the write has begun and
  // can't join the two early ones.
  await expect.poll(() => sent).toHaveLength(2)
  await Promise.all([...early, write, read()])
  expect(sent).toEqual([`GET /user/${id}`, `PUT /user/${id}`, `GET /user/${id}`])
})

test('a read that began during a write isn’t shared after it', async () => {
  await sample('delay', { path: '/user/*', ms: 200 })
  const write = rename('甲')
  await expect.poll(() => sent).toHaveLength(1)
  // This read never settles. `attempt` counts a write before and after sending it, so a read that
  // began in between has an outdated count. If it were shared, the last line would wait forever.
  void sharedRead('user', id, () => new Promise(() => {}))
  await write
  expect(await sharedRead('user', id, async () => 'read anew')).toBe('read anew')
})

test('a refused download is a failure, not a file', async () => {
  await sample('refuse', { path: '/statistic/*', msg: 'training-calendar-export-not-found' })
  await expect(trainingCalendarExportApi.download(5)).rejects.toThrow('training-calendar-export-not-found')

  // A 401 for another reason doesn't mean that the session has expired.
  const body = { code: 401, msg: 'not-authorized', data: null }
  await sample('behave')
  await sample('refuse', { path: '/*/content', status: 401, body })
  await expect(trainingCalendarExportApi.download(5)).rejects.toMatchObject({ body })
  // The runner is still signed in, so this 401 didn't take the path of an expired session.
  expect(runnerId.value).toBe(id)
})

/**
 * Greets hotel guests, like a page that a local network puts in place of the service's answer.
 */
const webPage = (type = 'text/html') => new Response('<html>欢迎入住', { headers: { 'Content-Type': type } })

test.each([
  ['a web page in place of JSON', () => get('/a', backgroundOptions), () => webPage()],
  [
    'a web page that calls itself JSON',
    () => get('/a', backgroundOptions),
    () => webPage('application/json'),
  ],
  ['an empty body in place of a record', () => get('/a', backgroundOptions), () => new Response()],
  ['an empty body in place of the changed record', () => post('/a', {}), () => new Response()],
  ['a web page in place of a file', () => download('/a', backgroundOptions), () => webPage()],
])('%s counts as a missing network, not as the service’s answer', async (_, ask, foreign) => {
  answer = foreign
  const failure: unknown = await ask().catch((error: unknown) => error)
  // The page came with status 200, yet the failure carries no status, because that status isn't
  // the service's.
  expect(failure).toMatchObject({ kind: 'foreign', status: undefined })
  expect(resolveErrorText(failure, '保存失败')).toBe('网络不可用，请恢复连接后重试')
})

test('a removal may be answered without a body, and an exported calendar may be a web page', async () => {
  // `mayBeEmpty` lets a removal pass without a body, and `takeAnswer` then returns `EMPTY_ANSWER`.
  answer = () => new Response(null, { status: 204 })
  expect(await remove('/garmin/unbind')).toEqual({ code: 200, data: undefined })
  answer = () => webPage()
  expect(await (await trainingCalendarExportApi.download(5)).text()).toBe('<html>欢迎入住')
})

test.each([
  ['may take half a minute after it has begun', 30_000, 'resolved'],
  ['that stops halfway ends with a timeout', Infinity, 'timeout'],
])('a long answer %s', async (_, ms, outcome) => {
  // The answer begins at once with half of a JSON object. The rest follows after `ms`, or never.
  answer = ({ signal }) => {
    const body = new ReadableStream({
      start(controller) {
        const write = (text: string) => controller.enqueue(new TextEncoder().encode(text))
        write('{"code":')
        // `setTimeout` doesn't wait forever for Infinity but fires almost at once, so no timer may
        // be set in that case.
        if (ms < Infinity) setTimeout(() => (write('200}'), controller.close()), ms)
        // A made-up body doesn't notice the signal by itself. Without this, an abort would leave
        // the reader waiting.
        signal!.addEventListener('abort', () => controller.error(new Error('aborted')))
      },
    })
    return new Response(body)
  }
  // Only these two are replaced, so whatever else the stream and the test runner use keeps working
  // in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const read = get('/a', backgroundOptions).then(
    () => 'resolved',
    ({ kind }) => kind,
  )
  await vi.advanceTimersByTimeAsync(75_000)
  vi.useRealTimers()
  expect(await read).toBe(outcome)
})

// The last two results fit a minute plus one second for each begun 20,480 bytes: 20,481 bytes
// begin a second portion, giving 62 s, and 25,165,824 bytes begin 1,229 portions, giving 1,289 s.
// In the first row the minimum of 180 s outweighs the 61 s that this would give.
test.each([
  [1, 180_000, 180_000],
  [20_481, undefined, 62_000],
  [24 * 1024 * 1024, undefined, 1_289_000],
])(
  'an upload of %i bytes with a minimum of %s ms (undefined: a minute) gets a timeout of %i ms',
  (bytes, minimum, expected) => {
    expect(uploadTimeoutMs(bytes, minimum)).toBe(expected)
  },
)
