import {
  bindBrowserSession,
  finishBrowserLogout,
  forgetBrowserSessionId,
  markBrowserLogoutPending,
  readBrowserSessionRecord,
} from './browser-session'
import { isNativeApp } from '../host/native'
import type { StorageKey } from '../storage-keys'
import {
  AUTH_TOKEN_KEY,
  isSessionToken,
  migrateLegacySessionValues,
  OAUTH_VENDORS,
  oauthStateKey,
  PENDING_LOGOUT_KEY,
  queueSessionWrite,
  readSessionValue,
  removeSessionValue,
  USER_INFO_KEY,
  writeSessionValue,
} from './session-values'
import { beginSessionTransition, getSessionEpoch } from '../session'

/** What this device stores about the session, and about a sign-out that isn't finished */

/** The native app sends a token, browsers a cookie. */
export const usesBearerSession = isNativeApp
export const usesBrowserSession = () => !isNativeApp()
export const sessionCredentialsMode = (): RequestCredentials => (isNativeApp() ? 'omit' : 'include')

export const COOKIE_SESSION_MARKER = 'cookie-session'

export interface StoredSession {
  /** The bearer token, or the marker of a cookie session. */
  token: string
  /** JSON */
  userInfo: string
}

let bearerToken: string | null = null

export const getStoredAuthToken = () => bearerToken

export async function readStoredSession(): Promise<StoredSession | null> {
  const started = getSessionEpoch()
  await migrateLegacySessionValues()
  const userInfo = await readSessionValue(USER_INFO_KEY)
  const token = await readSessionValue(AUTH_TOKEN_KEY)
  if (started !== getSessionEpoch()) return null
  const isUsable = usesBearerSession() && isSessionToken(token)
  bearerToken = isUsable ? token : null
  if (token !== null && !isUsable) {
    queueSessionWrite(() => removeSessionValue(AUTH_TOKEN_KEY)).catch(() => {})
  }
  if (usesBearerSession()) return isUsable ? { token, userInfo: userInfo ?? '' } : null
  return userInfo === null ? null : { token: COOKIE_SESSION_MARKER, userInfo }
}

interface SessionToSave {
  token: string | null
  sessionId?: string | null
  /** JSON */
  userInfo: string
}

/** With `isFreshSignIn`, an unfinished sign-out is abandoned, and the browser's other tabs take over the session. */
export async function saveStoredSession(
  { token, sessionId, userInfo }: SessionToSave,
  forEpoch = getSessionEpoch(),
  isFreshSignIn = false,
) {
  if (forEpoch !== getSessionEpoch()) return
  if (sessionId) bindBrowserSession(sessionId, isFreshSignIn)
  bearerToken = usesBearerSession() ? token : null
  await queueSessionWrite(async () => {
    if (forEpoch !== getSessionEpoch()) return
    if (isFreshSignIn && usesBearerSession()) await removeSessionValue(PENDING_LOGOUT_KEY)
    await writeSessionValue(USER_INFO_KEY, userInfo)
    if (bearerToken) await writeSessionValue(AUTH_TOKEN_KEY, bearerToken)
    else await removeSessionValue(AUTH_TOKEN_KEY)
  })
}

export const saveStoredUserInfo = (userInfo: string, forEpoch = getSessionEpoch()) =>
  queueSessionWrite(async () => {
    if (forEpoch === getSessionEpoch()) await writeSessionValue(USER_INFO_KEY, userInfo)
  })

/** Ends the session on this device; the page forgets it at once. An unfinished sign-out stays stored. */
export async function clearStoredSession() {
  beginSessionTransition()
  bearerToken = null
  forgetBrowserSessionId()
  const keys: StorageKey[] = [AUTH_TOKEN_KEY, USER_INFO_KEY, ...OAUTH_VENDORS.map(oauthStateKey)]
  try {
    await queueSessionWrite(() => Promise.all(keys.map(removeSessionValue)))
  } catch (error) {
    console.error('Failed to remove the stored session:', error)
  }
}

// ---- A sign-out that the service has yet to confirm survives reloads and is finished at a later start ----

/** Stores that a sign-out has begun. If the session has changed meanwhile, returns null or, in a browser, throws. */
export async function preparePendingLogout(forEpoch = getSessionEpoch()): Promise<string | null> {
  if (usesBrowserSession()) return markBrowserLogoutPending()
  const marker = bearerToken ?? (await readSessionValue(AUTH_TOKEN_KEY)) ?? 'anonymous'
  return queueSessionWrite(async () => {
    if (forEpoch !== getSessionEpoch()) return null
    await writeSessionValue(PENDING_LOGOUT_KEY, marker)
    return forEpoch === getSessionEpoch() ? marker : null
  })
}

export async function restorePendingLogout(): Promise<string | null> {
  if (usesBrowserSession()) {
    const record = readBrowserSessionRecord()
    return record?.logoutPending ? record.revision : null
  }
  const started = getSessionEpoch()
  const marker = await readSessionValue(PENDING_LOGOUT_KEY)
  if (marker === null || started !== getSessionEpoch()) return null
  bearerToken = isSessionToken(marker) ? marker : null
  return marker
}

export async function completePendingLogout(marker: string) {
  if (usesBrowserSession()) return finishBrowserLogout(marker)
  await queueSessionWrite(async () => {
    if ((await readSessionValue(PENDING_LOGOUT_KEY)) === marker) await removeSessionValue(PENDING_LOGOUT_KEY)
  })
}
