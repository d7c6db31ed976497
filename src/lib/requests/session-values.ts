import { isNativeApp, secureStorage } from '../host/native'
import type { StorageKey } from '../storage-keys'
import { readStored, writeStored } from '../storage'

/**
 * Session values that outlive the page: in the native app they are in the phone's protected storage, elsewhere in local
 * storage.
 */

/** The native app's token. A browser never has one: its session is a cookie. */
export const AUTH_TOKEN_KEY = 'auth_token'
export const USER_INFO_KEY = 'userInfo'
/** A sign-out of the native app that the service hasn't confirmed yet: the session's token, or `anonymous` */
export const PENDING_LOGOUT_KEY = 'pending_logout'

export const OAUTH_VENDORS = ['garmin', 'huawei', 'coros', 'suunto', 'zepp', 'polar'] as const
export type OAuthVendor = (typeof OAUTH_VENDORS)[number]
/** The key for the state of a device binding while the runner is on the vendor's page */
export const oauthStateKey = (vendor: OAuthVendor) => `${vendor}_oauth_state` as const

const TOKEN_PREFIX: string = import.meta.env.VITE_SESSION_TOKEN_PREFIX ?? 'strivon_'
export const isSessionToken = (text: string | null | undefined): text is string =>
  Boolean(text?.startsWith(TOKEN_PREFIX))

export const readSessionValue = async (key: StorageKey): Promise<string | null> =>
  isNativeApp() ? secureStorage.get(key) : readStored(key)

export async function writeSessionValue(key: StorageKey, value: string) {
  if (isNativeApp()) await secureStorage.set(key, value)
  else writeStored(key, value)
}

export async function removeSessionValue(key: StorageKey) {
  if (isNativeApp()) await secureStorage.remove(key)
  else writeStored(key, null)
}

let lastWrite: Promise<unknown> = Promise.resolve()

/** Runs the writes one after the other, in their order; a failed one only affects its own caller. */
export function queueSessionWrite<T>(write: () => Promise<T>): Promise<T> {
  const done = lastWrite.then(write, write)
  lastWrite = done
  return done
}

/** Early versions of the native app stored the session in local storage, where every script on the page can read it. */
export async function migrateLegacySessionValues() {
  if (!isNativeApp()) return
  for (const key of [AUTH_TOKEN_KEY, USER_INFO_KEY] as const) {
    const legacy = readStored(key)
    if (legacy === null) continue
    if ((await secureStorage.get(key)) === null) await secureStorage.set(key, legacy)
    writeStored(key, null)
  }
}
