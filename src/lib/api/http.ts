/*
 * Sets up the two axios clients, one for JSON and one for files, and the rules that both apply
 * around a request. On the way out, a request is tied to the current session epoch, given its auth
 * headers and entered in telemetry. On the way back, its session binding is released first; then
 * answers from an earlier session are dropped, and expired sessions, missing consent and transport
 * failures are handled. Writes advance a counter that is part of the key of shared reads, so a
 * read joins another only if no write left or was answered in between.
 */
import {
  AxiosError,
  CanceledError,
  create,
  isAxiosError,
  isCancel,
  type AxiosResponse,
  type InternalAxiosRequestConfig,
} from 'axios'
import { API_BASE_URL } from '../api-base'
import { dropCsrfToken } from './csrf'
import { rawErrorMessage } from './envelope'
import { usesBrowserSession } from './stored-session'
import { bindSessionRequest, getSessionEpoch, getSessionIdentityKey } from '../session'
import { recoverSessionAfterAuthFailure, signOutExpiredSession } from './session-expiry'
import { buildAuthHeaders, isExpiredSessionStatus, isExpiredSessionText } from './session-fetch'
import { beginApiAttempt, recordApiAttempt, type ApiAttemptRecord } from '../telemetry'
import {
  classifyTransportFailure,
  describeRequestFailure,
  isBackgroundRequest,
  notifyTransportError,
  requestRoutePattern,
  shouldRetryRequest,
  USUAL_TIMEOUT_MS,
  wait,
} from './transport'

export { API_BASE_URL } from '../api-base'
export * from './envelope'

declare module 'axios' {
  interface AxiosRequestConfig<D, P> {
    /** Nobody waits for the answer: a failure shows no notice and is not tried again. */
    klvrBackground?: boolean
    /** Asks whether anybody is signed in: an expired session is an answer, not news. */
    klvrAuthProbe?: boolean
    /** Ends the session: one that had expired already is as good as ended. */
    klvrEndsSession?: boolean

    // Set by the client itself
    klvrRetried?: boolean
    /**
     * The caller's own signal is kept here because `config.signal` is replaced by one that is
     * bound to the session.
     */
    klvrSession?: { epoch: number; callerSignal?: AbortSignal; release: () => void }
    klvrPerformance?: ApiAttemptRecord
  }
}

if (import.meta.env.PROD) console.info('API_BASE_URL', API_BASE_URL)

const RETRY_PAUSE_MS = 600
const UPLOAD_TIMEOUT_MS = 60_000
const BYTES_PER_SECOND = 20 * 1024

/** JSON requests. A read that failed on the way is tried once more. */
export const apiClient = create({
  baseURL: API_BASE_URL,
  timeout: USUAL_TIMEOUT_MS,
  headers: { 'Content-Type': 'application/json' },
  withCredentials: usesBrowserSession(),
})
apiClient.interceptors.request.use(prepareRequest)
// Only this client passes `retryOnce`; without it `takeFailure` never sends a request again.
apiClient.interceptors.response.use(takeAnswer, (failure) => takeFailure(failure, retryOnce))

/** Files. They get time by their size and are never sent twice. */
export const uploadClient = create({
  baseURL: API_BASE_URL,
  timeout: UPLOAD_TIMEOUT_MS,
  withCredentials: usesBrowserSession(),
})
uploadClient.interceptors.request.use(async (config) => allowForSize(await prepareRequest(config)))
uploadClient.interceptors.response.use(takeAnswer, (failure) => takeFailure(failure))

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

// ---- Before a request ----

/** Grows as a write leaves and again with its answer, so that no later read joins one that may have missed it. */
let writeCounter = 0

/**
 * A missing method counts as a read, as axios sends GET by default.
 */
function countWrite({ method = 'get' }: InternalAxiosRequestConfig) {
  if (method.toLowerCase() !== 'get') writeCounter += 1
}

async function prepareRequest(config: InternalAxiosRequestConfig): Promise<InternalAxiosRequestConfig> {
  const { method = 'get', url, klvrSession: earlier } = config
  const epoch = getSessionEpoch()
  // A retry still carries the session of its first attempt and must not go out under another one.
  if (earlier && earlier.epoch !== epoch) throw new CanceledError('stale-session-request', config)
  // A missing CSRF token is reported as a network error, so it takes the path of transport
  // failures. Other errors here become cancellations, which `takeFailure` passes on without a
  // notice.
  const authHeaders = await buildAuthHeaders(method, url).catch((error: Error) => {
    throw error.message === 'csrf-unavailable'
      ? new AxiosError(error.message, AxiosError.ERR_NETWORK, config)
      : new CanceledError(error.message, config)
  })
  // Checked again because the session can change while the headers are built. Nothing below
  // awaits, so the signal, count and headers all belong to this epoch.
  if (getSessionEpoch() !== epoch) throw new CanceledError('stale-session-request', config)

  // On a retry `config.signal` is empty, and the caller's signal comes from the first attempt, so
  // the caller can still cancel.
  const callerSignal = earlier ? earlier.callerSignal : (config.signal as AbortSignal | undefined)
  const { signal, release } = bindSessionRequest(callerSignal)
  config.signal = signal
  config.klvrSession = { epoch, callerSignal, release }

  const attempt = beginApiAttempt(config)
  if (attempt) {
    attempt.background = isBackgroundRequest({
      method,
      endpoint: requestRoutePattern(url),
      background: Boolean(config.klvrBackground),
    })
    config.headers.set({
      'X-KLVR-Operation-Id': attempt.operationId,
      'X-KLVR-Client-Attempt-Id': attempt.clientAttemptId,
      'X-KLVR-View-Load-Id': attempt.view.viewLoadId,
    })
  }
  countWrite(config)
  config.headers.set(authHeaders)
  return config
}

/** A second for every started 20 KiB, on top of the usual minute. */
export const uploadTimeoutMs = (bytes: number, minimum = UPLOAD_TIMEOUT_MS) =>
  Math.max(minimum, UPLOAD_TIMEOUT_MS + 1000 * Math.ceil(bytes / BYTES_PER_SECOND))

/**
 * Adds up the files in a form; text fields don't count, and a form without file bytes keeps its
 * timeout. A file of 1 MiB is 51.2 steps of 20 KiB, rounded up to 52, which gives 60,000 + 52,000
 * = 112,000 ms. A longer timeout set by the caller stays.
 */
function allowForSize(config: InternalAxiosRequestConfig) {
  if (!(config.data instanceof FormData)) return config
  let bytes = 0
  for (const part of config.data.values()) if (typeof part !== 'string') bytes += part.size
  if (bytes) config.timeout = uploadTimeoutMs(bytes, config.timeout)
  return config
}

// ---- After it ----

const isOutdated = ({ klvrSession }: InternalAxiosRequestConfig) =>
  klvrSession !== undefined && klvrSession.epoch !== getSessionEpoch()

/**
 * Runs before the checks for outdated or cancelled requests, so that these release their binding
 * and count as writes, too.
 */
function settle(config: InternalAxiosRequestConfig) {
  config.klvrSession?.release()
  countWrite(config)
}

/** A refusal in place of a file is JSON like any other. */
async function readRefusal(response: AxiosResponse | undefined) {
  const file: unknown = response?.data
  // Only a blob marked as JSON is read; a real file in another format is left untouched.
  if (!(file instanceof Blob) || !file.type.includes('json')) return
  try {
    response!.data = JSON.parse(await file.text())
  } catch {
    // Not even that: it stays what it is.
  }
}

/**
 * Handles answers with a successful HTTP status, which can still hold a refusal in their envelope.
 * Such a refusal is returned, not thrown, unless its text says that the session expired, so
 * callers have to check the code.
 */
async function takeAnswer(response: AxiosResponse): Promise<AxiosResponse> {
  await readRefusal(response)
  const { config, data, status } = response
  settle(config)
  if (isOutdated(config)) throw new CanceledError('stale-session-response', config)

  const code = (data as { code?: unknown } | null)?.code
  // An answer without a code, such as a file, counts as a success.
  const isRefused = code !== undefined && code !== 200
  recordApiAttempt(config.klvrPerformance, {
    status,
    businessCode: code,
    ...releaseOf(response),
    outcome: isRefused ? 'business_error' : 'success',
  })
  if (!isRefused) return response
  const refusal = rawErrorMessage({ response })
  if (refusal === 'ai-consent-required') askForAiConsent()
  if (isExpiredSessionText(refusal)) return endExpired(config)
  return response
}

/**
 * Sorts a failure by cause, and the order matters: cancelled and outdated requests leave first,
 * then session problems, and only what remains may be retried or shown to the user. It resolves
 * only if a retry succeeds; otherwise it throws.
 */
async function takeFailure(
  failure: unknown,
  retry?: (config: InternalAxiosRequestConfig) => Promise<AxiosResponse>,
): Promise<AxiosResponse> {
  if (!isAxiosError(failure) || !failure.config) throw failure
  const { config, response } = failure
  await readRefusal(response)
  settle(config)
  if (isCancel(failure) || isOutdated(config)) throw failure

  const refusal = rawErrorMessage(failure)
  // The session is recovered, but this request is cancelled rather than repeated.
  if (response?.status === 409 && refusal === 'session-changed') {
    await recoverSessionAfterAuthFailure()
    throw new CanceledError('stale-session-response', config)
  }
  // The token may be what was refused, so it isn't kept for later requests. The 403 itself goes on
  // through the steps below.
  if (response?.status === 403) dropCsrfToken()
  if (isExpiredSessionStatus(response?.status, response?.data) || isExpiredSessionText(refusal)) {
    recordFailedAttempt(failure)
    return endExpired(config)
  }
  const request = describeRequestFailure(failure)
  const willRetry =
    retry !== undefined && !request.endpoint.startsWith('/internal/') && shouldRetryRequest(request)
  recordFailedAttempt(failure, willRetry)
  if (willRetry) {
    notifyTransportError(failure, willRetry)
    return retry(config)
  }
  if (refusal === 'ai-consent-required') askForAiConsent()
  await classifyTransportFailure(failure)
  notifyTransportError(failure)
  throw failure
}

/**
 * Sends the request through the whole client again, so headers, session check and telemetry are
 * renewed. The old signal is removed because its binding was released in `settle`.
 */
async function retryOnce(config: InternalAxiosRequestConfig) {
  const pausedAt = Date.now()
  await wait(RETRY_PAUSE_MS)
  // Adds the measured pause, since a timer can fire later than the 600 ms asked for.
  if (config.klvrPerformance) config.klvrPerformance.retryDelayMs += Date.now() - pausedAt
  return apiClient.request({ ...config, signal: undefined, klvrRetried: true })
}

/**
 * Always throws. A request that ends the session skips the sign-out, and for an auth probe the
 * second argument is false.
 */
async function endExpired(config: InternalAxiosRequestConfig): Promise<never> {
  if (!config.klvrEndsSession) await signOutExpiredSession(undefined, !config.klvrAuthProbe)
  throw new AuthExpiredError()
}

/**
 * The order of outcomes matters: a timeout can also lack a status, so it is tested before
 * `network_error`.
 */
function recordFailedAttempt(failure: AxiosError, retry = false) {
  const { canceled, timedOut, status } = describeRequestFailure(failure)
  recordApiAttempt(failure.config?.klvrPerformance, {
    status,
    businessCode: (failure.response?.data as { code?: unknown } | null | undefined)?.code,
    ...releaseOf(failure.response),
    retry,
    outcome: canceled ? 'canceled' : timedOut ? 'timeout' : status === null ? 'network_error' : 'http_error',
  })
}

const releaseOf = (response?: AxiosResponse) => ({
  requestId: response?.headers['x-request-id'],
  backendRelease: response?.headers['x-klvr-release'],
})

// ---- Reads that several callers issue at once ----

const readsInFlight = new Map<string, Promise<unknown>>()

/**
 * Joins a read that is still under way if name, argument, session identity and write counter all
 * match. With the counter at 4, a write raises it to 5 as it leaves and to 6 when answered, so
 * reads begun in these three phases stay apart. Arguments are compared as JSON, so the order of
 * their properties counts.
 */
export function sharedRead<T>(name: string, argument: unknown, load: () => Promise<T>): Promise<T> {
  const key = [name, writeCounter, getSessionIdentityKey(), JSON.stringify(argument ?? null)].join('|')
  const joined = readsInFlight.get(key) as Promise<T> | undefined
  if (joined) return joined
  const read = load()
  readsInFlight.set(key, read)
  const forget = () => readsInFlight.delete(key)
  // Forgets the read on success and failure alike: nothing is cached after it ends, and a failed
  // read doesn't block the next try. Callers still get the rejection through `read`.
  read.then(forget, forget)
  return read
}

/** So that the callers of one shared read don't share one object. */
export const detachedCopy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
