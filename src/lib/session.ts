import { ref } from 'vue'
import {
  bindBrowserSession,
  finishBrowserLogout,
  forgetBrowserSessionId,
  markBrowserLogoutPending,
  readBrowserSessionRecord,
} from './browser-session'
import { isNativeApp } from './native'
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

/** The signed-in runner's id; null when signed out. */
export const runnerId = ref<number | null>(null)

const resets = new Set<() => void>()

/**
 * Registers what must be forgotten when an account is left: sign-out, expiry and deletion all run every reset. The
 * answer takes it off the list again.
 */
export function onAccountChange(reset: () => void): () => void {
  resets.add(reset)
  return () => void resets.delete(reset)
}

/** First nobody is signed in, then everything is forgotten: no reader meets another runner's data. */
export function leaveAccount() {
  runnerId.value = null
  for (const reset of resets) {
    try {
      reset()
    } catch (error) {
      console.error('Not everything of the account was forgotten', error)
    }
  }
}

export function enterAccount(id: number) {
  if (runnerId.value !== null && runnerId.value !== id) leaveAccount()
  runnerId.value = id
}

// ---- Epochs: each sign-in, sign-out and expiry begins one, cancels what is in flight and outdates its answers ----

let epoch = 0
let epochController = new AbortController()

export const getSessionEpoch = () => epoch

export function beginSessionTransition(): number {
  const ended = epochController
  epoch += 1
  epochController = new AbortController()
  ended.abort()
  return epoch
}

export interface SessionBinding {
  signal: AbortSignal
  release: () => void
}

/** A signal that aborts with the session or with the caller's own. Release it once the request has settled. */
export function bindSessionRequest(callerSignal?: AbortSignal | null): SessionBinding {
  const sessionSignal = epochController.signal
  if (!callerSignal || callerSignal === sessionSignal) return { signal: sessionSignal, release: () => {} }
  const controller = new AbortController()
  const abort = () => controller.abort()
  const signals = [sessionSignal, callerSignal]
  for (const signal of signals) {
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort)
  }
  return {
    signal: controller.signal,
    release: () => signals.forEach((signal) => signal.removeEventListener('abort', abort)),
  }
}

/** Differs for every runner and every session; null when signed out. */
export const getSessionIdentityKey = () =>
  runnerId.value === null ? null : `session:${epoch}:${runnerId.value}`

// ---- The stored session ----

/** The native shell sends a token, browsers a cookie. */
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
  const started = epoch
  await migrateLegacySessionValues()
  const userInfo = await readSessionValue(USER_INFO_KEY)
  const token = await readSessionValue(AUTH_TOKEN_KEY)
  if (started !== epoch) return null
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

/** A fresh sign-in also abandons an unfinished sign-out and wins over the browser's other tabs. */
export async function saveStoredSession(
  { token, sessionId, userInfo }: SessionToSave,
  forEpoch = epoch,
  isFreshSignIn = false,
) {
  if (forEpoch !== epoch) return
  if (sessionId) bindBrowserSession(sessionId, isFreshSignIn)
  bearerToken = usesBearerSession() ? token : null
  await queueSessionWrite(async () => {
    if (forEpoch !== epoch) return
    if (isFreshSignIn && usesBearerSession()) await removeSessionValue(PENDING_LOGOUT_KEY)
    await writeSessionValue(USER_INFO_KEY, userInfo)
    if (bearerToken) await writeSessionValue(AUTH_TOKEN_KEY, bearerToken)
    else await removeSessionValue(AUTH_TOKEN_KEY)
  })
}

export const saveStoredUserInfo = (userInfo: string, forEpoch = epoch) =>
  queueSessionWrite(async () => {
    if (forEpoch === epoch) await writeSessionValue(USER_INFO_KEY, userInfo)
  })

/** Ends the session on this device, at once for the page. An unfinished sign-out stays on record. */
export async function clearStoredSession() {
  beginSessionTransition()
  bearerToken = null
  forgetBrowserSessionId()
  const keys = [AUTH_TOKEN_KEY, USER_INFO_KEY, ...OAUTH_VENDORS.map(oauthStateKey)]
  try {
    await queueSessionWrite(() => Promise.all(keys.map(removeSessionValue)))
  } catch (error) {
    console.error('Failed to remove the stored session:', error)
  }
}

// ---- A sign-out that the service has yet to confirm survives reloads and is finished at a later start ----

/** Puts the sign-out on record. Null when another sign-in or sign-out overtook it. */
export async function preparePendingLogout(forEpoch = epoch): Promise<string | null> {
  if (usesBrowserSession()) return markBrowserLogoutPending()
  const marker = bearerToken ?? (await readSessionValue(AUTH_TOKEN_KEY)) ?? 'anonymous'
  return queueSessionWrite(async () => {
    if (forEpoch !== epoch) return null
    await writeSessionValue(PENDING_LOGOUT_KEY, marker)
    return forEpoch === epoch ? marker : null
  })
}

export async function restorePendingLogout(): Promise<string | null> {
  if (usesBrowserSession()) {
    const record = readBrowserSessionRecord()
    return record?.logoutPending ? record.revision : null
  }
  const started = epoch
  const marker = await readSessionValue(PENDING_LOGOUT_KEY)
  if (marker === null || started !== epoch) return null
  bearerToken = isSessionToken(marker) ? marker : null
  return marker
}

export async function completePendingLogout(marker: string) {
  if (usesBrowserSession()) return finishBrowserLogout(marker)
  await queueSessionWrite(async () => {
    if ((await readSessionValue(PENDING_LOGOUT_KEY)) === marker) await removeSessionValue(PENDING_LOGOUT_KEY)
  })
}
