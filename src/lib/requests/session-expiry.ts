import {
  BROWSER_SESSION_CHANGED,
  BROWSER_SESSION_KEY,
  isBrowserSessionStale,
  readBrowserSessionRecord,
} from './browser-session'
import { clearStoredSession } from './stored-session'
import { getSessionEpoch, markSignedOut, runnerId, signOutHere } from '../session'
import { SESSION_INVALID } from './session-fetch'
import { trackEvent } from '../telemetry'
import { toast } from '../toast'

/** Ends a session that ended behind the runner's back: it expired, or another tab signed out or in as someone else. */

/** The `user` store as this module sees it. It registers itself, since it stands above. */
interface SessionKeeper {
  /** It is signing in, signing out or restoring, and settles the session itself. */
  isSettling: () => boolean
  /** The service is ending the session itself, and gives another one. */
  isReplacing: () => boolean
  restore: () => Promise<void>
}

let keeper: SessionKeeper | null = null
export function setSessionKeeper(next: SessionKeeper) {
  keeper = next
}

let signOut: Promise<void> | null = null

/** However many answers report the expiry, it is noticed once. */
export function signOutExpiredSession(
  message = '登录已过期，请重新登录',
  notify = true,
  isGoodbye = saidGoodbyeElsewhere(),
): Promise<void> {
  if (keeper?.isReplacing() && !isGoodbye) return Promise.resolve()
  signOut ??= endSession(message, notify, isGoodbye).finally(() => {
    signOut = null
  })
  return signOut
}

/** The browser's tabs share one session: who signs out in one of them signs out in all. */
function saidGoodbyeElsewhere() {
  const record = readBrowserSessionRecord()
  return record !== null && (record.logoutPending || record.sessionId === null)
}

async function endSession(message: string, notify: boolean, isGoodbye: boolean) {
  if (notify) {
    trackEvent('session_expired', { endpoint: 'api', status: 401 })
    toast.error(message)
  }
  const cleared = clearStoredSession()
  // A visitor’s stale cookie is no account to leave, and the sign-in keeps what it says.
  if (runnerId.value !== null) (isGoodbye ? signOutHere : markSignedOut)()
  await cleared
}

let recovery: Promise<void> | null = null

/** After another tab changed the browser's session: leaves this one quietly and takes up the other. */
export function recoverSessionAfterAuthFailure(): Promise<void> {
  // A restore waits for its requests, and they must not wait for it.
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
