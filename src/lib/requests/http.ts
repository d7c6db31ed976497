import { API_BASE_URL } from '../host/api-base'
import { withoutLocations } from '../picture-location'
import { getSessionEpoch } from '../session'
import { beginApiAttempt, recordApiAttempt } from '../telemetry'
import { dropCsrfToken } from './csrf'
import { EMPTY_ANSWER, rawErrorMessage } from './envelope'
import { exchange, type ExchangeAnswer, type ExchangeRequest } from './exchange'
import { isCanceled, RequestError } from './request-error'
import { recoverSessionAfterAuthFailure, signOutExpiredSession } from './session-expiry'
import {
  isExpiredSessionStatus,
  isExpiredSessionText,
  prepareSessionRequest,
  type SessionRequestOptions,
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
  /** The query; values that are null or undefined are left out. */
  params?: object
  /** Milliseconds for each attempt. A read with a longer timeout than usual isn't retried. */
  timeout?: number
  signal?: AbortSignal
  /** Sent even if the page closes */
  keepalive?: boolean
  /** For pictures that are sent as files: they keep their metadata, including where they were taken. */
  asItIs?: boolean
  /** Another way to send the request or read its answer, such as with progress or in a worker */
  exchange?: typeof exchange
  /** No retry, and no general toast about the network, a timeout or an upgrade */
  klvrBackground?: boolean
  /** Perhaps nobody is signed in, so no toast reports an expired session. */
  klvrAuthProbe?: boolean
  /** The request ends the session. If that has expired already, the caller deals with it. */
  klvrEndsSession?: boolean
}

export interface ApiRequest extends RequestOptions {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  path: string
  /** A form, or what is sent as JSON */
  data?: unknown
  expects?: ExchangeRequest['expects']
  /** Set by `send` for the second attempt */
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
/** `handler` is called when the service refuses because the runner hasn't agreed to the coach's data processing. */
export function setAiConsentRequiredHandler(handler: () => void) {
  askForAiConsent = handler
}

/** What telemetry needs to connect a request with its retry */
type Operation = Parameters<typeof beginApiAttempt>[0]

const AGAIN = Symbol('again')

/**
 * Sends a request, as the signed-in runner if there is one, and returns the body of the answer, which may be a refusal
 * with status 200. A read that failed on the way is usually retried once.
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
  let session: SessionRequestOptions
  try {
    session = await prepareSessionRequest(method, path, signal)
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

// ---- Sending ----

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
  { credentials, signal }: SessionRequestOptions,
) {
  const parcel = parcelOf(request, headers, credentials)
  if (parcel.body instanceof FormData && !request.asItIs) {
    try {
      parcel.body = await withoutLocations(parcel.body)
    } catch {
      // The file is gone: the request fails as it would without a network.
      return { reason: signal.aborted ? 'canceled' : 'network' } as const
    }
  }
  return (request.exchange ?? exchange)(parcel, signal)
}

function parcelOf(
  { method, path, params = {}, data, timeout = USUAL_TIMEOUT_MS, expects = 'json', keepalive }: ApiRequest,
  headers: Record<string, string>,
  credentials: RequestCredentials,
): ExchangeRequest {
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

// ---- Answers and failures ----

/** Only a removal, or a write with the status 204, may be answered without a body. */
const mayBeEmpty = (method: string, status: number) =>
  method === 'DELETE' || (method !== 'GET' && status === 204)

function failureOf(answer: ExchangeAnswer, method: string): RequestError | null {
  const { status, body } = answer
  if (status < 200 || status > 299) return new RequestError('refused', `http-${status}`, answer)
  return body === undefined && !mayBeEmpty(method, status) ? new RequestError('foreign') : null
}

const codeOf = (body: unknown) => (body as { code?: unknown } | null | undefined)?.code

async function takeAnswer(answer: ExchangeAnswer, request: ApiRequest, { klvrPerformance }: Operation) {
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

/** Returns `AGAIN` if the request is to be retried; otherwise throws. */
async function takeFailure(
  failure: RequestError,
  request: ApiRequest,
  { klvrPerformance }: Operation,
  answer?: ExchangeAnswer,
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
