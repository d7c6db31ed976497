/*
 * Drives the user store in the browser through sign-in, reload, expiry, sign-out, deletion and
 * password change against a sample service. `openPage` gives each simulated page load fresh
 * modules, while local storage and the service carry over, so a restored session must come from
 * those. `sample` makes the service refuse, delay or cut off answers, and has to be called before
 * the request it should disturb. The tests then compare the store, the stored record and the
 * toasts with what the service says about the session.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast as sonner } from 'vue-sonner'
import { SAMPLE_PASSWORD, sampleId } from '../../../service/people.ts'
import { startService } from '../../../tests/support/service.ts'

/**
 * The local storage key of the session record, which holds `sessionId`, `logoutPending` and
 * `revision`. Tests write it themselves to play another tab.
 */
const RECORD = 'klvr.session.browser'
const runner = { name: 'runner', password: SAMPLE_PASSWORD }

/** Removes the page's event listeners and aborts its requests. */
let closePage = () => {}
// The arrow function looks `closePage` up when the test ends. Passing it directly would register
// the empty function it starts with.
afterEach(() => closePage())

/** The page as it is after a reload: what was in memory is gone. */
async function openPage() {
  // The previous page must stop listening first, or two pages would react to the same storage
  // event.
  closePage()
  vi.resetModules()
  // Spies before the imports, because listeners that modules add while loading can't be found
  // afterwards.
  const listening = vi.spyOn(window, 'addEventListener')
  const session = await import('../session')
  const { useUserStore } = await import('./user')
  const { authApi } = await import('../api/account')
  const { AuthExpiredError } = await import('../requests/http')
  const { markToastHostReady } = await import('../toast')
  // Taken before `mockRestore`, which resets what the spy has recorded.
  const listeners = listening.mock.calls
  listening.mockRestore()
  closePage = () => {
    for (const [event, listener] of listeners) window.removeEventListener(event, listener)
    session.beginSessionTransition()
  }
  markToastHostReady()
  return { session, authApi, AuthExpiredError, user: useUserStore() }
}

type Page = Awaited<ReturnType<typeof openPage>>

/** Changes the sample world behind the page's back. */
async function sample(path: string, settings: object = {}) {
  const answer = await fetch(`/api/sample/${path}`, { method: 'POST', body: JSON.stringify(settings) })
  return (await answer.json()).data
}

let toastsBefore = 0
/**
 * The history keeps growing from test to test, so only entries after the length noted in
 * `beforeEach` count. Entries without a title become an empty string.
 */
const toastsShown = () =>
  sonner
    .getHistory()
    .slice(toastsBefore)
    .map((toast) => ('title' in toast ? toast.title : ''))

beforeEach(async () => {
  toastsBefore = sonner.getHistory().length
  await startService()
})

test('a session survives a reload, and signing out ends it for good', async () => {
  let { user } = await openPage()
  expect(await user.login({ ...runner, password: 'wrong' })).toMatchObject({
    success: false,
    error: '账号或密码不正确',
  })
  expect(await user.login(runner)).toMatchObject({ success: true })

  ;({ user } = await openPage())
  // A reload alone restores nothing; the runner is only signed in again once `initAuth` has run.
  expect(user.isLoggedIn).toBe(false)
  await user.initAuth()
  expect(user.currentUserId).toBe(sampleId.runner)
  expect(user.userInfo).toMatchObject({ nickname: '林越' })

  // This time zone is refused, which leaves an error in the store, so that the check after
  // `logout` can show it being cleared.
  await user.updateUser(sampleId.runner, { timezone: 'Moon/Tranquility' })
  expect(user.error).toBe('请选择时区')
  expect(await user.logout()).toMatchObject({ success: true })
  expect(user).toMatchObject({ userInfo: null, error: null })
  ;({ user } = await openPage())
  await user.initAuth()
  expect(user).toMatchObject({ isLoggedIn: false, authRecoveryPending: false })
  expect(toastsShown()).toEqual([])
})

test('however many answers report an expired session, there is one toast, and the page is reset once', async () => {
  const { user, session, authApi, AuthExpiredError } = await openPage()
  await user.login(runner)
  const whoWasSignedIn: (number | null)[] = []
  session.onAccountChange(() => whoWasSignedIn.push(session.runnerId.value))

  await sample('expire-sessions', { person: 'runner' })
  // The three requests run side by side, so several answers can report the expiry before the page
  // has dealt with the first.
  const answers = await Promise.allSettled([1, 2, 3].map((id) => authApi.getUser(id)))

  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected'])
  expect(answers).toContainEqual({ status: 'rejected', reason: expect.any(AuthExpiredError) })
  // One entry means one reset, and its null means that the runner was already gone when the
  // listener ran.
  expect(whoWasSignedIn).toEqual([null])
  await expect.poll(() => toastsShown()).toEqual(['登录已过期，请重新登录'])
})

test.each([
  ['is unavailable', { status: 503 }],
  ['doesn’t confirm a sign-out', { status: 200, body: { code: 200, data: { ok: false } } }],
])(
  'if the service %s, the runner is signed out on this device, and the sign-out is completed later',
  async (_, refusal) => {
    let { user, authApi } = await openPage()
    await user.login(runner)
    // The two refusals are used up by `logout` and the first `initAuth` after the reload. The
    // second `initAuth` is therefore the one that completes the sign-out.
    await sample('refuse', { path: '/logout', times: 2, ...refusal })

    expect(await user.logout()).toEqual({ success: false, error: '退出尚未完成，请联网后重试' })
    expect(user).toMatchObject({ isLoggedIn: false, userInfo: null, authRecoveryPending: true })
    // Until the sign-out is confirmed, other requests are rejected on this page.
    await expect(authApi.getUser(1)).rejects.toThrow('logout-pending')

    ;({ user, authApi } = await openPage())
    await user.initAuth()
    expect(user).toMatchObject({ isLoggedIn: false, authRecoveryPending: true })
    await user.initAuth()
    expect(user.authRecoveryPending).toBe(false)
    expect(await authApi.session()).toMatchObject({ code: 401 })
  },
)

test.each([
  ['nobody was signed in before', async () => {}],
  [
    'an earlier session has expired',
    async ({ user }: Page) => {
      await user.login(runner)
      await sample('expire-sessions', { person: 'runner' })
    },
  ],
  [
    'an earlier sign-out was never confirmed',
    async ({ user }: Page) => {
      await user.login(runner)
      await sample('refuse', { path: '/logout', times: 1, status: 503 })
      await user.logout()
    },
  ],
])('a sign-in whose answer was cut off takes effect at the next start if %s', async (_, begin) => {
  await begin(await openPage())
  // Another page load, so that only storage and the service still know about the earlier session.
  let { user } = await openPage()
  await sample('cut', { path: '/login/name', after: 10, times: 1 })
  // The service has accepted the sign-in although the page sees a failure, so the next start finds
  // the veteran's session.
  expect(await user.login({ ...runner, name: 'veteran' })).toMatchObject({ success: false })
  ;({ user } = await openPage())
  await user.initAuth()
  expect(user).toMatchObject({ currentUserId: sampleId.veteran, authRecoveryPending: false })
})

test('signing out of an expired session succeeds without a toast', async () => {
  const { user } = await openPage()
  await user.login(runner)
  await sample('expire-sessions', { person: 'runner' })
  expect(await user.logout()).toMatchObject({ success: true })
  // An expired session needs no further sign-out, so nothing is left pending for the next start.
  expect(JSON.parse(localStorage.getItem(RECORD)!)).toMatchObject({ sessionId: null, logoutPending: false })
  expect(toastsShown()).toEqual([])
})

test('signing in and out works while local storage is full', async () => {
  const { user, authApi } = await openPage()
  await user.login(runner)
  await user.logout()
  const { localStorage: store } = globalThis
  // Reading and removing still work and only writing throws. The first sign-in and sign-out ran
  // with working storage, so an older record is already there and must not get in the way.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.getItem(key),
    removeItem: (key: string) => store.removeItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  await user.login(runner)
  expect(await authApi.getUser(sampleId.runner)).toMatchObject({ code: 200 })
  expect(await user.logout()).toMatchObject({ success: true })
  expect(await authApi.session()).toMatchObject({ code: 401 })
})

test('a runner who signs in during a slow sign-out stays signed in', async () => {
  const { user } = await openPage()
  await user.login(runner)
  await sample('delay', { path: '/logout', ms: 300 })
  const signOut = user.logout()
  // The page signs out before the service has answered, which leaves time for the next sign-in.
  await expect.poll(() => user.isLoggedIn).toBe(false)
  expect(await user.login({ ...runner, name: 'veteran' })).toMatchObject({ success: true })
  // The late answer belongs to the earlier session, so `logout` reports the change and leaves the
  // veteran signed in.
  expect(await signOut).toEqual({ success: false, error: '登录状态已变化' })
  expect(user.currentUserId).toBe(sampleId.veteran)
})

test('a tab follows when another tab signs in as somebody else, and sends nothing for the wrong runner', async () => {
  const { user, session, authApi } = await openPage()
  await user.login(runner)
  let forgotten = 0
  session.onAccountChange(() => void (forgotten += 1))

  const { sessionId } = await sample('sign-in', { person: 'veteran' })
  // A page gets no storage event for its own writes, so here the tab only finds out when it is
  // about to send something.
  localStorage.setItem(RECORD, JSON.stringify({ sessionId, logoutPending: false, revision: 'other tab' }))
  await expect(authApi.updateUser(sampleId.runner, { nickname: '别人' })).rejects.toThrow(
    'stale-session-request',
  )

  await expect.poll(() => user.currentUserId).toBe(sampleId.veteran)
  expect(forgotten).toBe(1)
  expect(toastsShown()).toEqual([])
})

test('a session that changes while it is being restored can be restored at the next attempt', async () => {
  const { user } = await openPage()
  await user.login(runner)
  const { sessionId } = await sample('sign-in', { person: 'veteran' })
  localStorage.setItem(RECORD, JSON.stringify({ sessionId, logoutPending: false, revision: 'other tab' }))
  await sample('refuse', { path: '/auth/session', times: 1, status: 409, body: { msg: 'session-changed' } })

  // Dispatched by hand, because the write above raises no event in this window. It starts the
  // restore that meets the 409.
  window.dispatchEvent(new StorageEvent('storage', { key: RECORD }))
  // The failed restore has to end and stay repeatable. The 409 was set for one request, so the
  // `initAuth` below succeeds.
  await expect.poll(() => user).toMatchObject({ authRestoring: false, authRecoveryPending: true })
  await user.initAuth()
  expect(user.currentUserId).toBe(sampleId.veteran)
})

test.each([{ times: 0 }, { times: 1 }])(
  'deleting the account signs out and resets the page once, with $times lost answers',
  async (lost) => {
    const { user, session } = await openPage()
    await user.login({ ...runner, name: 'stranger' })
    // With `times` 0 nothing is cut. With 1 the account is deleted but the answer is lost, and the
    // result must be the same.
    if (lost.times) await sample('cut', { path: '/user/*', method: 'DELETE', ...lost })
    const reset = vi.fn<() => void>()
    session.onAccountChange(reset)
    expect(await user.deleteAccount(sampleId.stranger, sampleId.stranger)).toMatchObject({ success: true })
    expect(reset).toHaveBeenCalledOnce()
    expect(user.isLoggedIn).toBe(false)
    expect(toastsShown()).toEqual([])
  },
)

test('deleting the account fails if the answer has no body', async () => {
  const { user } = await openPage()
  await user.login({ ...runner, name: 'stranger' })
  // 204 is a success status, but without a body nothing confirms the deletion, so the runner has
  // to stay signed in.
  await sample('refuse', { path: '/user/*', method: 'DELETE', status: 204 })
  expect(await user.deleteAccount(sampleId.stranger, sampleId.stranger)).toMatchObject({ success: false })
  expect(user.isLoggedIn).toBe(true)
  await sample('behave')
})

test('a late answer about the runner is ignored if they have changed their record since', async () => {
  const { user } = await openPage()
  await user.login(runner)
  // Only the first read is held back, so the upload starts and ends while it is still waiting.
  await sample('delay', { path: '/user/1001', ms: 400, times: 1 })
  const late = user.refreshCurrentUser()
  const picture = new File(['x'], 'me.png', { type: 'image/png' })
  expect(await user.uploadAvatar(1001, picture, 1001)).toMatchObject({ success: true })
  const { avatarUrl } = user.userInfo!
  // Without this check, the last comparison would also pass if both addresses were null.
  expect(avatarUrl).toBeTruthy()
  // The read noted the change counter before the upload, which raised it by two.
  // `refreshCurrentUser` sees the difference and keeps the record with the new picture.
  await late
  expect(user.userInfo!.avatarUrl).toBe(avatarUrl)
})

test.each<[answer: string, disturbance: string, settings: object]>([
  ['late', 'delay', { ms: 500 }],
  ['lost', 'cut', { after: 0 }],
])(
  'a runner who changes their password stays signed in, even if the answer is %s',
  async (_, disturbance, settings) => {
    const { user, authApi } = await openPage()
    await user.login(runner)
    await sample(disturbance, { path: '/user/password/change', times: 1, ...settings })
    const change = user.changePassword({ currentPassword: SAMPLE_PASSWORD, newPassword: 'another-secret' })
    // Requests fail between the end of the old session and the start of the new one.
    await expect.poll(() => authApi.getUser(sampleId.runner).catch(() => null)).toBeNull()
    // In the lost case this 200 can't come from the answer to the change itself; signing in with
    // the new password shows that it took effect.
    expect(await change).toMatchObject({ code: 200 })

    expect(user.currentUserId).toBe(sampleId.runner)
    // Asks the service, to make sure that the new password is really the one stored there.
    expect(await authApi.verifyPassword('another-secret')).toMatchObject({ code: 200 })
    expect(toastsShown()).toEqual([])
  },
)
