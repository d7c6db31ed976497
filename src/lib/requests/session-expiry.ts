import {
  BROWSER_SESSION_CHANGED,
  BROWSER_SESSION_KEY,
  isBrowserSessionStale,
  readBrowserSessionRecord,
} from './browser-session'
import { clearStoredSession } from './stored-session'
import { getSessionEpoch, markSignedOut, runnerId, signOutAndForget } from '../session'
import { SESSION_INVALID } from './session-fetch'
import { trackEvent } from '../telemetry'
import { toast } from '../toast'

/** Ends the session on this page after it ended elsewhere: it expired, or another tab signed out or in. */

/**
 * What this module needs of the `user` store. The store registers itself, because this module can't import it: imports
 * only go down.
 */
interface SessionKeeper {
  /** A sign-in, sign-out, restore or change of the password is running, and settles the session itself. */
  isSettling: () => boolean
  /** The password is being changed: this session ends, and a new one follows. */
  isReplacing: () => boolean
  restore: () => Promise<void>
}

let keeper: SessionKeeper | null = null
export function setSessionRecovery(next: SessionKeeper) {
  keeper = next
}

let signOut: Promise<void> | null = null

/** However many answers report the expiry, the session is ended once. */
export function signOutExpiredSession(
  message = '登录已过期，请重新登录',
  notify = true,
  isSignOut = isSignedOutElsewhere(),
): Promise<void> {
  if (keeper?.isReplacing() && !isSignOut) return Promise.resolve()
  signOut ??= endSession(message, notify, isSignOut).finally(() => {
    signOut = null
  })
  return signOut
}

/** The browser's tabs share one session, so signing out in one of them signs out all. */
function isSignedOutElsewhere() {
  const record = readBrowserSessionRecord()
  return record !== null && (record.logoutPending || record.sessionId === null)
}

async function endSession(message: string, notify: boolean, isSignOut: boolean) {
  if (notify) {
    trackEvent('session_expired', { endpoint: 'api', status: 401 })
    toast.error(message)
  }
  const cleared = clearStoredSession()
  // If nobody is signed in, only an old cookie has expired. Nothing is reset then, so that the sign-in form keeps its
  // text.
  if (runnerId.value !== null) (isSignOut ? signOutAndForget : markSignedOut)()
  await cleared
}

let recovery: Promise<void> | null = null

/** After another tab changed the browser's session: ends this page's without a toast, and takes over any new one. */
export function recoverSessionAfterAuthFailure(): Promise<void> {
  // A restore waits for its own requests. If they waited for it here, both would hang.
  if (!keeper || keeper.isSettling()) return Promise.resolve()
  recovery ??= followOtherTab(keeper).finally(() => {
    recovery = null
  })
  return recovery
}

async function followOtherTab({ restore }: SessionKeeper) {
  const signedOut = runnerId.value === null ? null : signOutExpiredSession(undefined, false)
  const epoch = getSessionEpoch()
  await signedOut
  if (getSessionEpoch() !== epoch) return
  const record = readBrowserSessionRecord()
  if (record?.sessionId || record?.logoutPending) await restore()
}

if (typeof window !== 'undefined') {
  window.addEventListener(SESSION_INVALID, () => void signOutExpiredSession())
  window.addEventListener(BROWSER_SESSION_CHANGED, () => void recoverSessionAfterAuthFailure())
  window.addEventListener('focus', () => {
    if (isBrowserSessionStale()) void recoverSessionAfterAuthFailure()
  })
  window.addEventListener('storage', ({ key }) => {
    if (key === 'klvr.session.logout' && runnerId.value !== null)
      void signOutExpiredSession('已在其他页面退出登录', true, true)
    if (key === BROWSER_SESSION_KEY && isBrowserSessionStale()) void recoverSessionAfterAuthFailure()
  })
}
