import { isUnderReview } from '../host/review'
import { API_BASE_URL } from '../host/api-base'
import { announceBrowserSessionChanged, browserSessionHeaders } from './browser-session'
import { csrfToken, dropCsrfToken } from './csrf'
import { getStoredAuthToken, sessionCredentialsMode, usesBearerSession } from './stored-session'
import { bindSessionRequest, getSessionEpoch, type SessionBinding } from '../session'
import { RequestError } from './request-error'

/**
 * Gives requests the proof of who is signed in, and provides a `fetch` that ends with the session, for example for
 * streamed answers.
 */

export const SESSION_INVALID = 'klvr:session-invalid'
export const AUTH_EXPIRED_CODES = ['auth-not-pass', 'auth-expired', 'invalid-auth']

const SAFE_METHODS = ['GET', 'HEAD', 'OPTIONS']

/** The path of a request as the service knows it, without base and query. */
export function apiPathOf(url: string): string {
  const path = url.startsWith(API_BASE_URL) ? url.slice(API_BASE_URL.length) : url
  return path.split(/[?#]/)[0] || '/'
}

export async function buildAuthHeaders(method = 'GET', url = ''): Promise<Record<string, string>> {
  if (usesBearerSession()) {
    const token = getStoredAuthToken()
    return { 'X-KLVR-Session-Mode': 'bearer', ...(token && { Authorization: `Bearer ${token}` }) }
  }
  const headers = { 'X-KLVR-Session-Mode': 'cookie', ...browserSessionHeaders(apiPathOf(url)) }
  return SAFE_METHODS.includes(method.toUpperCase())
    ? headers
    : { ...headers, 'X-CSRF-TOKEN': await csrfToken() }
}

interface RefusalBody {
  msg?: unknown
  message?: unknown
}

/** The code of a refusal, trimmed and in lower case */
const refusalOf = (body: unknown) => {
  const { msg, message } = (body ?? {}) as RefusalBody
  const text = typeof msg === 'string' ? msg : message
  return typeof text === 'string' ? text.trim().toLowerCase() : ''
}

export const isExpiredSessionText = (text: string) => AUTH_EXPIRED_CODES.includes(text.trim().toLowerCase())

/** A 401 for another reason, such as a wrong password, doesn't end the session. */
export function isExpiredSessionStatus(status: number | undefined, body: unknown): boolean {
  const refusal = refusalOf(body)
  return status === 401 && (!refusal || AUTH_EXPIRED_CODES.includes(refusal))
}

/** What reviewers may send besides reads: signing in and out, consents, and telemetry */
const OPEN_IN_REVIEW = /^\/(login|logout|events)(\/|$)|^\/user\/consents$/

/** Reviewers are signed in as the runner whose records they look at, and mustn't change anything. */
function refuseReviewer(method: string, url: string) {
  const mayPass = SAFE_METHODS.includes(method.toUpperCase()) || OPEN_IN_REVIEW.test(apiPathOf(url))
  if (mayPass || !isUnderReview()) return
  throw new RequestError('refused', 'read-only', { status: 403, body: { msg: '评审里只能看，不能改动' } })
}

/** What a request needs to be sent as the signed-in runner, and to be aborted when the session ends */
export interface SessionRequestOptions extends SessionBinding {
  headers: Record<string, string>
  credentials: RequestCredentials
  isCurrent: () => boolean
}

/** Call `release` once the request has settled. */
export async function prepareSessionRequest(
  method: string | undefined,
  url: string,
  callerSignal?: AbortSignal | null,
): Promise<SessionRequestOptions> {
  refuseReviewer(method ?? 'GET', url)
  const epoch = getSessionEpoch()
  const isCurrent = () => getSessionEpoch() === epoch
  const headers = await buildAuthHeaders(method, url)
  if (!isCurrent()) throw new RequestError('canceled', 'stale-session-request')
  return { headers, credentials: sessionCredentialsMode(), isCurrent, ...bindSessionRequest(callerSignal) }
}

/** With `notifyExpired: false`, an expired session is left for other requests to notice. */
export async function sessionFetch(
  url: string,
  init: RequestInit = {},
  { notifyExpired = true }: { notifyExpired?: boolean } = {},
): Promise<Response> {
  const { isCurrent, credentials, ...binding } = await prepareSessionRequest(init.method, url, init.signal)
  const headers = new Headers(init.headers)
  for (const [name, value] of Object.entries(binding.headers)) headers.set(name, value)
  let received: Response
  try {
    received = await fetch(url, { ...init, headers, credentials, signal: binding.signal })
  } catch (error) {
    binding.release()
    throw error
  }
  if (!isCurrent()) return refuseStale(received, binding)
  if (received.status === 403) dropCsrfToken()
  if (received.status === 409 || (received.status === 401 && notifyExpired)) {
    const body = await readBody(received.clone())
    if (!isCurrent()) return refuseStale(received, binding)
    if (received.status === 409 && refusalOf(body) === 'session-changed') {
      if (notifyExpired) announceBrowserSessionChanged()
      return refuseStale(received, binding)
    }
    if (isExpiredSessionStatus(received.status, body)) window.dispatchEvent(new Event(SESSION_INVALID))
  }
  return bindResponseToSession(received, binding, isCurrent)
}

/** For requests in the background, which don't report an expired session. */
export const sessionFetchQuiet = (url: string, init?: RequestInit) =>
  sessionFetch(url, init, { notifyExpired: false })

const readBody = (response: Response): Promise<unknown> => response.json().catch(() => null)

function refuseStale(response: Response, binding: SessionBinding): never {
  binding.release()
  response.body?.cancel().catch(() => {})
  throw new RequestError('canceled', 'stale-session-response')
}

/** The same answer, whose body breaks off when the session ends while it is being read. */
export function bindResponseToSession(
  response: Response,
  { signal, release }: SessionBinding,
  isCurrent: () => boolean,
): Response {
  // Chromium gives an answer with such a status an empty body, but refuses to make a new answer with one.
  if (!response.body || [204, 205, 304].includes(response.status)) {
    release()
    return response
  }
  const reader = response.body.getReader()
  let end = () => {}
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      const breakOff = () => {
        end()
        controller.error(new DOMException('Session request canceled', 'AbortError'))
        reader.cancel().catch(() => {})
      }
      end = () => {
        signal.removeEventListener('abort', breakOff)
        release()
      }
      if (signal.aborted || !isCurrent()) breakOff()
      else signal.addEventListener('abort', breakOff)
    },
    async pull(controller) {
      try {
        const { done, value } = await reader.read()
        if (signal.aborted) return
        if (!done) return controller.enqueue(value)
        end()
        controller.close()
      } catch (error) {
        if (signal.aborted) return
        end()
        controller.error(error)
      }
    },
    cancel(reason) {
      end()
      return reader.cancel(reason)
    },
  })
  const { status, statusText, headers, url, type, redirected } = response
  const bound = new Response(body, { status, statusText, headers })
  for (const [name, value] of Object.entries({ url, type, redirected }))
    Object.defineProperty(bound, name, { value })
  return bound
}
