/*
 * These tests run sign-in, session and CSRF handling through real HTTP calls, mostly from
 * simulated browser tabs. The browser's cookies are shared, while each tab keeps its own session
 * id and CSRF token, and a disagreement between the two is what several tests provoke. Each test
 * starts the service first. Time passes only by moving the sample clock, so expiry and waiting
 * periods are tested without delay.
 */
import { expect, test } from 'vitest'
import { clientFor } from '../tests/support/people.ts'
import { startService } from '../tests/support/service.ts'
import { SAMPLE_PASSWORD, sampleId } from './people.ts'

/** A tab of the test's browser: it shares the browser's cookies, and remembers its session id and CSRF token. */
function openTab() {
  let sessionId = ''
  let csrf = ''
  async function call(method: string, path: string, body?: unknown) {
    // The first changing call fetches a token and later ones reuse it. The inner call is a GET, so
    // the recursion stops after one level.
    if (method !== 'GET') csrf ||= (await call('GET', '/auth/csrf')).data.token
    const answer = await fetch(`/api${path}`, {
      method,
      headers: {
        'X-KLVR-Session-Mode': 'cookie',
        ...(sessionId && { 'X-KLVR-Session-Id': sessionId }),
        ...(method !== 'GET' && { 'X-CSRF-TOKEN': csrf }),
      },
      body: JSON.stringify(body),
    })
    // A refused token is dropped but the call isn't repeated: the test sees the 403, and the tab's
    // next changing call fetches a new token.
    if (answer.status === 403) csrf = ''
    // `status` is the HTTP status, while `code`, `msg` and `data` come from the body. The two can
    // differ, as in HTTP 200 with code 401.
    return { status: answer.status, ...(await answer.json()) }
  }
  async function signIn(name: string) {
    // Signing in must not name the old session: if the cookie now belongs to another one, the
    // service would answer 409.
    sessionId = ''
    const answer = await call('POST', '/login/name', { name, password: SAMPLE_PASSWORD })
    sessionId = answer.data.sessionId
    return answer
  }
  return { call, signIn }
}

const me = `/user/${sampleId.runner}`

test('a browser signs in with a cookie that no script can read', async () => {
  await startService()
  const tab = openTab()
  // Asking about the session without a cookie is no error, so HTTP says 200 and only the body says
  // 401. A route that needs a user answers with HTTP 401.
  expect(await tab.call('GET', '/auth/session')).toMatchObject({
    status: 200,
    code: 401,
    msg: 'not-signed-in',
  })
  expect(await tab.call('GET', me)).toMatchObject({ status: 401, msg: '' })

  // Spaces around the name and capital letters don't matter.
  const { data } = await tab.signIn(' Runner@strivon.example ')
  expect(data).toMatchObject({ token: null, userInfo: { nickname: '林越' } })
  expect(document.cookie).toBe('')
  expect(await tab.call('GET', me)).toMatchObject({ code: 200, data: { email: 'runner@strivon.example' } })

  // A session lasts 30 days, so after 31 it has ended. Its token is still known, hence
  // `auth-expired` and not `invalid-auth`.
  await tab.call('POST', '/sample/clock', { days: 31 })
  expect(await tab.call('GET', '/auth/session')).toMatchObject({ status: 401, msg: 'auth-expired' })
})

test('a tab’s requests are refused once another tab has signed in as somebody else', async () => {
  await startService()
  const [first, second] = [openTab(), openTab()]
  await first.signIn('runner')
  // This replaces the shared cookie, while the first tab still names the runner's session.
  await second.signIn('captain')
  expect(await first.call('PUT', me, { nickname: 'x' })).toMatchObject({
    status: 409,
    msg: 'session-changed',
  })
  expect(await first.call('POST', '/logout', {})).toMatchObject({ status: 409 })
  expect(await second.call('POST', '/logout', {})).toMatchObject({ data: { ok: true } })
  // The tab still names its ended session, but without a current session there is nothing to
  // compare, so the answer is 401 and not 409.
  expect(await second.call('GET', me)).toMatchObject({ status: 401 })
})

test('a browser can only change data with a valid CSRF token, which stays valid when somebody signs in', async () => {
  await startService()
  const tab = openTab()
  await tab.signIn('runner')
  // The token was fetched before signing in. It derives from a cookie of the browser, not from the
  // session, so it still fits.
  expect(await tab.call('PUT', me, { nickname: '小林' })).toMatchObject({ data: { nickname: '小林' } })
  await tab.call('POST', '/sample/stale-csrf')
  expect(await tab.call('PUT', me, { nickname: '林' })).toMatchObject({ status: 403 })
  expect(await tab.call('PUT', me, { nickname: '林' })).toMatchObject({ data: { nickname: '林' } })
})

test('the native app signs in with a token of its own, even if a cookie belongs to somebody else', async () => {
  const { url } = await startService()
  await openTab().signIn('captain')
  // In bearer mode the captain's cookie is ignored and no CSRF token is needed.
  const answer = await fetch(`${url}/api/login/name`, {
    method: 'POST',
    headers: { 'X-KLVR-Session-Mode': 'bearer' },
    body: JSON.stringify({ name: 'runner', password: SAMPLE_PASSWORD }),
  })
  const { token, sessionId } = (await answer.json()).data
  expect(sessionId).toBeNull()
  expect(token).toMatch(/^strivon_/)
  // The Authorization header alone is enough to count as bearer, without the mode header.
  const session = (Authorization: string) => fetch(`${url}/api/auth/session`, { headers: { Authorization } })
  expect(await (await session(`Bearer ${token}`)).json()).toMatchObject({
    data: { userInfo: { name: 'runner' } },
  })
  expect(await (await session('Bearer strivon_made-up')).json()).toMatchObject({
    code: 401,
    msg: 'invalid-auth',
  })
})

test('after ten wrong passwords for one account, signing in to it is refused for 15 minutes', async () => {
  await startService()
  const tab = openTab()
  const guess = (name: string) => tab.call('POST', '/login/name', { name, password: 'wrong' })
  expect(await guess('nobody')).toMatchObject({ code: 404, msg: 'user-not-found' })
  for (let i = 0; i < 10; i++) {
    expect(await guess('runner')).toMatchObject({ status: 401, msg: 'password-incorrect' })
  }
  // The eleventh attempt is the first to be refused unchecked; the captain's account has its own
  // count.
  expect(await guess('runner')).toMatchObject({ status: 429, msg: 'authentication-rate-limited' })
  expect(await guess('captain')).toMatchObject({ status: 401 })
  await tab.call('POST', '/sample/clock', { minutes: 15 })
  expect(await tab.signIn('runner')).toMatchObject({ code: 200 })
})

test('a forgotten password is reset by e-mail, which signs out every device', async () => {
  const service = await startService()
  const phone = clientFor(service, 'runner')
  const tab = openTab()
  const email = 'runner@strivon.example'
  const send = () => tab.call('POST', '/email-verification/code', { email, purpose: 'PASSWORD_RESET' })
  const reset = (code: string) =>
    tab.call('POST', '/user/password/reset', { email, code, newPassword: 'new-password' })
  const lastCode = async () => (await tab.call('GET', `/sample/code?to=${email}`)).data as string

  expect(await send()).toMatchObject({ code: 200 })
  expect(await send()).toMatchObject({ msg: 'verification-code-cooldown' })
  expect(await reset('')).toMatchObject({ msg: 'verification-code-required' })
  // Ten minutes end both the code's validity and the cooldown, so the next code can be sent at
  // once.
  await tab.call('POST', '/sample/clock', { minutes: 10 })
  expect(await reset(await lastCode())).toMatchObject({ msg: 'code-expired' })

  await send()
  const code = await lastCode()
  // Guarantees a wrong guess even if the real code happens to be 000000.
  const wrong = code === '000000' ? '111111' : '000000'
  for (let i = 0; i < 5; i++) expect(await reset(wrong)).toMatchObject({ msg: 'invalid-code' })
  // Five wrong guesses use up the code, so even the right one fails now.
  expect(await reset(code)).toMatchObject({ msg: 'too-many-attempts' })

  await tab.call('POST', '/sample/clock', { minutes: 1 })
  await send()
  expect(await reset(await lastCode())).toMatchObject({ code: 200 })
  // A code works only once.
  expect(await reset(await lastCode())).toMatchObject({ msg: 'invalid-code' })
  expect(await phone('GET', me)).toMatchObject({ status: 401 })
  expect(await tab.call('POST', '/login/name', { name: email, password: 'new-password' })).toMatchObject({
    code: 200,
  })
})
