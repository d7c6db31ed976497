/*
 * Checks how the session is stored when the page runs inside the native app, with a map standing
 * in for the phone's protected storage. The Capacitor global is set up before `openApp` first
 * imports the user store, and each call of `openApp` acts as a restart: modules are loaded anew
 * while the map keeps its entries. The tests then compare those entries with what the store and
 * the service report.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { SAMPLE_PASSWORD, sampleId } from '../../../service/people.ts'
import { startService } from '../../../tests/support/service.ts'

/** The phone's protected storage, as the native app offers it to the page */
const keychain = new Map<string, string>()
const secureStorage = {
  // A missing key gives null instead of undefined.
  get: ({ key }: { key: string }) => ({ value: keychain.get(key) ?? null }),
  set: ({ key, value }: { key: string; value: string }) => void keychain.set(key, value),
  remove: ({ key }: { key: string }) => void keychain.delete(key),
}
Object.assign(globalThis, {
  Capacitor: {
    PluginHeaders: [
      {
        name: 'SecureStorage',
        methods: Object.keys(secureStorage).map((name) => ({ name, rtype: 'promise' })),
      },
    ],
    // Being async, it answers with a promise, as the declared `rtype` says.
    nativePromise: async (
      _: string,
      method: keyof typeof secureStorage,
      options: { key: string; value: string },
    ) => secureStorage[method](options),
  },
})

beforeEach(async () => {
  keychain.clear()
  // Capacitor takes the platform for Android if this global exists.
  vi.stubGlobal('androidBridge', {})
  await startService()
})

async function openApp() {
  // Drops what the modules hold in memory, so a session can only come back from storage.
  vi.resetModules()
  // Capacitor isn't reset, so it warns that its plug-ins are registered twice.
  vi.spyOn(console, 'warn').mockReturnValue()
  const { useUserStore } = await import('./user')
  const { beginSessionTransition } = await import('../session')
  onTestFinished(() => void beginSessionTransition())
  return useUserStore()
}

const signIn = async (user: Awaited<ReturnType<typeof openApp>>) =>
  expect(await user.login({ name: 'runner', password: SAMPLE_PASSWORD })).toMatchObject({ success: true })

test('the token is stored in the phone’s protected storage, and restores the session after a restart', async () => {
  await signIn(await openApp())
  expect(keychain.get('auth_token')).toMatch(/^strivon_/)
  expect(Object.values(localStorage)).not.toContainEqual(expect.stringContaining('strivon_'))

  const user = await openApp()
  await user.initAuth()
  expect(user.currentUserId).toBe(sampleId.runner)
  // An entry besides the session's own, to show that signing out removes it as well.
  keychain.set('garmin_oauth_state', 'state')
  await user.logout()
  expect([...keychain]).toEqual([])
})

test('an unfinished sign-out keeps only the token it needs, and is completed at the next start', async () => {
  let user = await openApp()
  await signIn(user)
  const token = keychain.get('auth_token')!
  // Only the first sign-out is refused, so the one that `initAuth` repeats after the restart gets
  // through.
  const refuse = { path: '/logout', status: 503, times: 1 }
  await fetch('/api/sample/refuse', { method: 'POST', body: JSON.stringify(refuse) })
  await user.logout()
  // The token has moved to another key, and neither `auth_token` nor the saved record is left.
  expect([...keychain]).toEqual([['pending_logout', token]])

  user = await openApp()
  await user.initAuth()
  expect(user.isLoggedIn).toBe(false)
  expect([...keychain]).toEqual([])
  // Asks the service directly with the old token: 401 shows that the session has ended there too,
  // not just on this device.
  const answer = await fetch('/api/user/1', { headers: { Authorization: `Bearer ${token}` } })
  expect(answer.status).toBe(401)
})

test('a session that an early version stored unprotected is moved into protected storage', async () => {
  await signIn(await openApp())
  // Moves both entries to local storage and empties the protected one, which leaves the device as
  // the early version did.
  for (const key of ['auth_token', 'userInfo']) localStorage.setItem(key, keychain.get(key)!)
  keychain.clear()

  const user = await openApp()
  await user.initAuth()
  expect(user.isLoggedIn).toBe(true)
  expect([keychain.size, localStorage.getItem('auth_token'), localStorage.getItem('userInfo')]).toEqual([
    2,
    null,
    null,
  ])
})

test('a stored token without the service’s prefix is removed', async () => {
  keychain.set('auth_token', 'somebody-elses')
  const user = await openApp()
  await user.initAuth()
  expect(user).toMatchObject({ isLoggedIn: false, authRecoveryPending: false })
  // Polls because the removal may finish after `initAuth` has returned.
  await expect.poll(() => keychain.size).toBe(0)
})
