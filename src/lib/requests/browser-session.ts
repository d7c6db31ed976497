import { isNativeApp } from '../host/native'
import { readStoredJson, writeStored } from '../storage'
import { RequestError } from './request-error'

/**
 * Keeps the tabs of one browser on one session. They share a record in local storage; a tab that still has another
 * session refuses to send most requests until it has caught up, so that it doesn't act for somebody else.
 */

export interface BrowserSessionRecord {
  /** The session that every tab is to use; null if there is none. */
  sessionId: string | null
  /** A sign-out has begun and the service has not confirmed it. */
  logoutPending: boolean
  /** New with every write. */
  revision: string
}

export const BROWSER_SESSION_KEY = 'klvr.session.browser'
export const BROWSER_SESSION_CHANGED = 'klvr:browser-session-changed'

let tabSessionId: string | null = null
/** The record if storage refused it: other tabs don't see it, but this one goes on with it. */
let unstored: BrowserSessionRecord | null = null

export function readBrowserSessionRecord(): BrowserSessionRecord | null {
  if (isNativeApp()) return null
  const stored = readStoredJson(BROWSER_SESSION_KEY) as Partial<BrowserSessionRecord> | null
  const isRecord =
    typeof stored?.revision === 'string' &&
    typeof stored.logoutPending === 'boolean' &&
    (stored.sessionId === null || typeof stored.sessionId === 'string')
  return isRecord ? (stored as BrowserSessionRecord) : unstored
}

/** Returns the new revision. */
export function writeBrowserSessionRecord(sessionId: string | null, logoutPending: boolean): string {
  const revision = `${Date.now()}:${Math.random().toString(36).slice(2)}`
  const record: BrowserSessionRecord = { sessionId, logoutPending, revision }
  const isStored = writeStored(BROWSER_SESSION_KEY, JSON.stringify(record))
  unstored = isStored ? null : record
  // The previous record is removed, because it would contradict this one.
  if (!isStored) writeStored(BROWSER_SESSION_KEY, null)
  return revision
}

export function isBrowserSessionStale(): boolean {
  const record = readBrowserSessionRecord()
  return record !== null && (record.logoutPending || record.sessionId !== tabSessionId)
}

export const announceBrowserSessionChanged = () =>
  void window.dispatchEvent(new Event(BROWSER_SESSION_CHANGED))

/**
 * Makes this tab use a session, and the other tabs follow. Without `force`, throws if they have moved to another
 * session or begun to sign out.
 */
export function bindBrowserSession(id: string, force: boolean) {
  if (isNativeApp()) return
  const record = readBrowserSessionRecord()
  const agrees = !record || (!record.logoutPending && [id, tabSessionId].includes(record.sessionId))
  if (!force && !agrees) {
    announceBrowserSessionChanged()
    throw new Error('stale-session-response')
  }
  tabSessionId = id
  if (record?.sessionId !== id || record.logoutPending) writeBrowserSessionRecord(id, false)
}

export function markBrowserLogoutPending(): string {
  const shared = readBrowserSessionRecord()?.sessionId
  if (tabSessionId && shared && shared !== tabSessionId) {
    announceBrowserSessionChanged()
    throw new Error('session-changed')
  }
  return writeBrowserSessionRecord(tabSessionId ?? shared ?? null, true)
}

/** Does nothing if another tab has finished the same sign-out, or if somebody has signed in since. */
export function finishBrowserLogout(revision: string) {
  const record = readBrowserSessionRecord()
  if (record?.logoutPending && record.revision === revision) writeBrowserSessionRecord(null, false)
}

export function forgetBrowserSessionId() {
  tabSessionId = null
}

const SESSION_FREE_PATHS = [
  '/login/name',
  '/user',
  '/user/password/reset',
  '/email-verification/code',
  '/auth/csrf',
]

/** The header with the session's id. Throws if this tab mustn't send the request. */
export function browserSessionHeaders(path: string): Record<string, string> {
  if (isNativeApp() || SESSION_FREE_PATHS.includes(path)) return {}
  const record = readBrowserSessionRecord()
  const isLogout = path === '/logout' || path.startsWith('/logout/')
  if (!isLogout) {
    if (record?.logoutPending) throw new RequestError('canceled', 'logout-pending')
    if (tabSessionId && record && record.sessionId !== tabSessionId) {
      announceBrowserSessionChanged()
      throw new RequestError('canceled', 'stale-session-request')
    }
  }
  const id = isLogout && record?.logoutPending ? record.sessionId : tabSessionId
  return id ? { 'X-KLVR-Session-Id': id } : {}
}
