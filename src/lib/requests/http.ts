import { API_BASE_URL } from '../host/api-base'
import { getSessionEpoch } from '../session'
import { beginApiAttempt, recordApiAttempt } from '../telemetry'
import { dropCsrfToken } from './csrf'
import { EMPTY_ANSWER, rawErrorMessage } from './envelope'
import { exchange, type Answer, type Parcel } from './exchange'
import { isCanceled, RequestError } from './request-error'
import { recoverSessionAfterAuthFailure, signOutExpiredSession } from './session-expiry'
import {
  isExpiredSessionStatus,
  isExpiredSessionText,
  joinSession,
  type SessionMembership,
} from './session-fetch'
import { countWrite } from './shared-read'
import {
  classifyTransportFailure,
  describeRequestFailure,
  isBackgroundRequest,
  notifyTransportError,
  shouldRetryRequest,
  USUAL_TIMEOUT_MS,
  wait,
} from './transport'

export { API_BASE_URL } from '../host/api-base'
export * from './envelope'
export { detachedCopy, sharedRead } from './shared-read'

export interface RequestOptions {
  /** The query; absent values are not sent. */
  params?: object
  /** Milliseconds for all of it. A read that was given longer than usual is not tried again. */
  timeout?: number
  signal?: AbortSignal
  /** It is to arrive also when the page goes. */
  keepalive?: boolean
  /** Chosen as a file: a picture keeps all that it knows, also where it was taken. */
  asItIs?: boolean
  /** Whoever makes it elsewhere than in the page */
  exchange?: typeof exchange
  /** Nobody waits for the answer: a failure shows no notice and is not tried again. */
  klvrBackground?: boolean
  /** Asks whether anybody is signed in: an expired session is an answer, not news. */
  klvrAuthProbe?: boolean
  /** Ends the session: one that had expired already is as good as ended. */
  klvrEndsSession?: boolean
}

export interface ApiRequest extends RequestOptions {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  path: string
  /** A form, or what is sent as JSON */
  data?: unknown
  expects?: Parcel['expects']
  /** Set by the client itself */
  klvrRetried?: boolean
}

if (import.meta.env.PROD) console.info('API_BASE_URL', API_BASE_URL)

const RETRY_PAUSE_MS = 600
const CONSENT_REQUIRED = 'ai-consent-required'

export class AuthExpiredError extends Error {
  override name = 'AuthExpiredError'
  isAuthExpired = true
  constructor(message = '登录已过期，请重新登录') {
    super(message)
  }
}

let askForAiConsent = () => {}
/** Runs when the service refuses for want of consent to the coach's data processing. */
export function setAiConsentRequiredHandler(handler: () => void) {
  askForAiConsent = handler
}

/** What the measurements of a request and its second try have in common */
type Operation = Parameters<typeof beginApiAttempt>[0]

const AGAIN = Symbol('again')

/**
 * Sends a request as the signed-in runner's and answers what the service says, refusals with a status of success too.
 * A read that failed on the way is tried once more.
 */
export async function send(request: ApiRequest): Promise<unknown> {
  const { method, path } = request
  const epoch = getSessionEpoch()
  const operation: Operation = { url: path, method, klvrBackground: isBackgroundRequest(request) }
  const first = await attempt(request, operation)
  if (first !== AGAIN) return first

  const pausedAt = Date.now()
  await wait(RETRY_PAUSE_MS)
  if (getSessionEpoch() !== epoch) throw new RequestError('canceled', 'stale-session-request')
  if (operation.klvrPerformance) operation.klvrPerformance.retryDelayMs += Date.now() - pausedAt
  return attempt({ ...request, klvrRetried: true }, operation)
}

async function attempt(request: ApiRequest, operation: Operation): Promise<unknown> {
  const { method, path, signal } = request
  let session: SessionMembership
  try {
    session = await joinSession(method, path, signal)
  } catch (failure) {
    return takeFailure(failure as RequestError, request, operation)
  }
  const headers = { ...operationHeaders(operation), ...session.headers }
  countWrite(method)
  const outcome = await dispatch(request, headers, session)
  countWrite(method)
  session.release()
  if (!session.isCurrent()) throw new RequestError('canceled', 'stale-session-response')
  if ('reason' in outcome) return takeFailure(new RequestError(outcome.reason), request, operation)
  const failure = failureOf(outcome, method)
  return failure ? takeFailure(failure, request, operation, outcome) : takeAnswer(outcome, request, operation)
}

// ---- What leaves ----

function operationHeaders(operation: Operation): Record<string, string> {
  const attempted = beginApiAttempt(operation)
  if (!attempted) return {}
  return {
    'X-KLVR-Operation-Id': attempted.operationId,
    'X-KLVR-Client-Attempt-Id': attempted.clientAttemptId,
    'X-KLVR-View-Load-Id': attempted.view.viewLoadId,
  }
}

async function dispatch(
  request: ApiRequest,
  headers: Record<string, string>,
  { credentials, signal }: SessionMembership,
) {
  const parcel = parcelOf(request, headers, credentials)
  if (parcel.body instanceof FormData && !request.asItIs) {
    try {
      const { withoutLocations } = await import('../picture-location')
      parcel.body = await withoutLocations(parcel.body)
    } catch {
      // No network for the one, or a file that is gone: a request that fails in the same way.
      return { reason: signal.aborted ? 'canceled' : 'network' } as const
    }
  }
  return (request.exchange ?? exchange)(parcel, signal)
}

function parcelOf(
  { method, path, params = {}, data, timeout = USUAL_TIMEOUT_MS, expects = 'json', keepalive }: ApiRequest,
  headers: Record<string, string>,
  credentials: RequestCredentials,
): Parcel {
  const given = Object.entries(params).filter(([, value]) => value !== undefined && value !== null)
  const query = new URLSearchParams(given.map(([key, value]) => [key, String(value)])).toString()
  const isJson = data !== undefined && !(data instanceof FormData)
  return {
    url: API_BASE_URL + path + (query && `?${query}`),
    method,
    headers: isJson ? { 'Content-Type': 'application/json', ...headers } : headers,
    credentials,
    keepalive,
    body: isJson ? JSON.stringify(data) : (data as FormData | undefined),
    timeoutMs: timeout,
    expects,
  }
}

// ---- What comes back ----

/** Only a removal, or whoever says that there is no content, may have nothing to tell. */
const mayBeEmpty = (method: string, status: number) =>
  method === 'DELETE' || (method !== 'GET' && status === 204)

function failureOf(answer: Answer, method: string): RequestError | null {
  const { status, body } = answer
  if (status < 200 || status > 299) return new RequestError('refused', `http-${status}`, answer)
  return body === undefined && !mayBeEmpty(method, status) ? new RequestError('foreign') : null
}

const codeOf = (body: unknown) => (body as { code?: unknown } | null | undefined)?.code

async function takeAnswer(answer: Answer, request: ApiRequest, { klvrPerformance }: Operation) {
  const { body } = answer
  const code = codeOf(body)
  const isRefused = code !== undefined && code !== 200
  const outcome = isRefused ? 'business_error' : 'success'
  recordApiAttempt(klvrPerformance, { ...answer, businessCode: code, outcome })
  if (body === undefined) return EMPTY_ANSWER
  if (!isRefused) return body
  const refusal = rawErrorMessage(body)
  if (refusal === CONSENT_REQUIRED) askForAiConsent()
  return isExpiredSessionText(refusal) ? endExpired(request) : body
}

const OUTCOMES = {
  refused: 'http_error',
  network: 'network_error',
  foreign: 'network_error',
  timeout: 'timeout',
  canceled: 'canceled',
} as const

/** Answers that it is to be tried again, or fails. */
async function takeFailure(
  failure: RequestError,
  request: ApiRequest,
  { klvrPerformance }: Operation,
  answer?: Answer,
): Promise<typeof AGAIN> {
  if (isCanceled(failure)) throw failure
  failure.request = request
  const { status, body, kind } = failure
  const refusal = rawErrorMessage(failure)
  if (status === 409 && refusal === 'session-changed') {
    await recoverSessionAfterAuthFailure()
    throw new RequestError('canceled', 'stale-session-response')
  }
  if (status === 403) dropCsrfToken()
  const hasExpired = isExpiredSessionStatus(status, body) || isExpiredSessionText(refusal)
  const retry = !hasExpired && shouldRetryRequest(describeRequestFailure(failure))
  recordApiAttempt(klvrPerformance, { ...answer, businessCode: codeOf(body), retry, outcome: OUTCOMES[kind] })
  if (hasExpired) return endExpired(request)
  if (!retry) {
    if (refusal === CONSENT_REQUIRED) askForAiConsent()
    await classifyTransportFailure(failure)
  }
  notifyTransportError(failure, retry)
  if (retry) return AGAIN
  throw failure
}

async function endExpired({ klvrEndsSession, klvrAuthProbe }: ApiRequest): Promise<never> {
  if (!klvrEndsSession) await signOutExpiredSession(undefined, !klvrAuthProbe)
  throw new AuthExpiredError()
}
