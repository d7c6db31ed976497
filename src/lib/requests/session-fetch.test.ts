// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { installReviewClock } from '../host/review'
import { bindBrowserSession, browserSessionHeaders, markBrowserLogoutPending } from './browser-session'
import { clearStoredSession } from './stored-session'
import { isExpiredSessionStatus, SESSION_INVALID, sessionFetch, sessionFetchQuiet } from './session-fetch'

let ended: number
const countEnd = () => {
  ended += 1
}
beforeEach(() => {
  ended = 0
  window.removeEventListener(SESSION_INVALID, countEnd)
  window.addEventListener(SESSION_INVALID, countEnd)
})

/**
 * Each call gets the same `Response`, whose body can be read only once, so a test that reads it
 * twice has to call this again in between.
 */
const answerWith = (answer: Response) => vi.spyOn(globalThis, 'fetch').mockImplementation(async () => answer)

test('a streamed answer breaks off when the session ends', async () => {
  // Never closed, so a second read stays pending until the end of the session breaks it off.
  const body = new ReadableStream({
    start: (controller) => controller.enqueue(new TextEncoder().encode('慢跑')),
  })
  answerWith(new Response(body, { headers: { 'X-Request-Id': 'r1' } }))
  const answer = await sessionFetch('/api/langchain/chat-stream')
  expect(answer.headers.get('X-Request-Id')).toBe('r1')
  const reader = answer.body!.getReader()
  expect(new TextDecoder().decode((await reader.read()).value)).toBe('慢跑')

  const next = reader.read()
  // The expectation is attached while the session is being cleared, so the rejection of `next` is
  // already handled when it comes.
  await Promise.all([
    clearStoredSession(),
    expect(next).rejects.toMatchObject({ name: 'AbortError', message: 'Session request canceled' }),
  ])
})

test.each([204, 304])(
  'an answer with the status %i reaches the caller, although browsers give it an empty body',
  async (status) => {
    const empty = new Response(null, { status })
    // Imitates a browser that gives such an answer a body. Wrapping it would throw, because the
    // `Response` constructor accepts no body with 204 or 304.
    Object.defineProperty(empty, 'body', { value: new ReadableStream() })
    answerWith(empty)
    expect((await sessionFetch('/api/langchain/conversations/1')).status).toBe(status)
  },
)

test('an expired session is announced, but not by background requests; the caller can still read the answer', async () => {
  const expired = () => answerWith(Response.json({ msg: 'auth-expired' }, { status: 401 }))
  expired()
  expect(await (await sessionFetchQuiet('/api/events/config')).json()).toEqual({ msg: 'auth-expired' })
  expect(ended).toBe(0)
  expired()
  // `sessionFetch` looks for the code in a clone, which leaves this body unread for the caller.
  expect(await (await sessionFetch('/api/jobs/1')).json()).toEqual({ msg: 'auth-expired' })
  expect(ended).toBe(1)
})

// The code is trimmed and lower-cased, `message` counts if `msg` isn't a string, and a 401 without
// any code means expiry. Another code or status doesn't.
test.each([
  [true, 401, { msg: ' AUTH-EXPIRED ' }],
  [true, 401, { message: 'invalid-auth' }],
  [true, 401, null],
  [false, 401, { msg: 'password-incorrect' }],
  [false, 403, { msg: 'auth-expired' }],
])('`isExpiredSessionStatus` returns %s for the status %i with the body %j', (expired, status, body) => {
  expect(isExpiredSessionStatus(status, body)).toBe(expired)
})

test('requests that need a session send its id; while a sign-out is pending, they are refused, except for the sign-out itself', () => {
  const named = { 'X-KLVR-Session-Id': 's1' }
  bindBrowserSession('s1', true)
  // `/user` itself goes without the id, but `/user/17` below needs it.
  expect(['/login/name', '/user', '/auth/csrf'].map(browserSessionHeaders)).toEqual([{}, {}, {}])
  expect(['/user/17', '/logout'].map(browserSessionHeaders)).toEqual([named, named])

  markBrowserLogoutPending()
  expect(browserSessionHeaders('/logout')).toEqual(named)
  expect(browserSessionHeaders('/login/name')).toEqual({})
  expect(() => browserSessionHeaders('/user/17')).toThrow('logout-pending')
})

test('a reviewer can read, sign in and out, and agree to the terms, but can’t change the runner’s data', async () => {
  installReviewClock({ label: '第 3 组', recordsCutoff: 'someday', hideMap: false, focus: null })
  // Ends the review even if an expectation fails, so that later tests can write again.
  onTestFinished(() => void installReviewClock(null))
  const sent = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => Response.json({ code: 200, data: { token: 'csrf' } }))
  const send = (method: string, path: string) => sessionFetchQuiet(`/api${path}`, { method })
  // `/user/consents/3` is refused because the pattern allows `/user/consents` only as the whole
  // path, whereas `/login/refresh` passes by its first segment.
  for (const [method, path] of [
    ['POST', '/team/501/discussion/messages'],
    ['POST', '/langchain/chat-stream'],
    ['PUT', '/user/1001'],
    ['DELETE', '/user/consents/3'],
  ] as const)
    await expect(send(method, path)).rejects.toMatchObject({ kind: 'refused' })
  // The refusal comes before the headers are built, so not even a request for a CSRF token goes
  // out.
  expect(sent).not.toHaveBeenCalled()
  // A refusal would reject and fail the test, so these calls need no `expect`.
  for (const path of ['/login/refresh', '/logout', '/user/consents', '/events/batch'])
    await send('POST', path)
  await send('GET', '/user/1001')
})
