import { API_BASE_URL } from '../host/api-base'
import { isRecord } from '../checks'
import { trackEvent } from '../telemetry'
import { toast } from '../toast'
import { isCanceled, RequestError, responseOf, type SentRequest } from './request-error'

/** What follows from a failed request: a retry, or a toast about an upgrade, the network or a timeout. */

export const SERVICE_UPGRADING_TEXT = '应用正在升级，请稍后重试。'
export const NETWORK_UNAVAILABLE_TEXT = '网络不可用，请恢复连接后重试'
export const REQUEST_TIMEOUT_TEXT = '请求超时，请稍后重试'

/** The default timeout. A longer one means that the answer is expected to be slow, so a retry doesn't help. */
export const USUAL_TIMEOUT_MS = 10_000

const GATEWAY_STATUSES = [502, 503, 504]
const POLLED = /^(\/notification\/(unread-count|list)|\/team\/discussion\/unread-summary|\/jobs\/.*)$/
const POLLED_IN_BACKGROUND = /^(\/notification\/unread-count|\/team\/discussion\/unread-summary|\/jobs\/.*)$/

export interface RequestFailure {
  method: string
  endpoint: string
  timeoutMs?: number
  background: boolean
  retried: boolean
  status: number | null
  timedOut: boolean
  networkError: boolean
  offline: boolean
  canceled: boolean
}

/** Also true if something else answered in the service's place, such as the sign-in page of a hotel's network */
export const isServiceUnreachable = (error: unknown) =>
  error instanceof RequestError && (error.kind === 'network' || error.kind === 'foreign')

export const isTimeout = (error: { message?: unknown }) =>
  error instanceof RequestError ? error.kind === 'timeout' : /timeout/i.test(String(error.message ?? ''))

const isOffline = () => navigator.onLine === false

/** A path without its numeric ids, UUIDs and share tokens, so that failures of one kind count together. */
export function requestRoutePattern(path: string | undefined): string {
  if (!path) return 'unknown'
  return path
    .split('?')[0]!
    .replace(/(\/(?:ai\/share|share-links)\/)[^/]+/, '$1:token')
    .replaceAll(/\/(?:\d+|[\da-f]{8}-[\da-f-]{27,})(?=\/|$)/gi, '/:id')
    .slice(0, 160)
}

export function describeRequestFailure(error: RequestError): RequestFailure {
  const { status = null, request } = error
  return {
    method: request?.method ?? 'GET',
    endpoint: requestRoutePattern(request?.path),
    timeoutMs: request?.timeout,
    background: request !== undefined && isBackgroundRequest(request),
    retried: Boolean(request?.klvrRetried),
    status,
    timedOut: isTimeout(error),
    networkError: isServiceUnreachable(error),
    offline: isOffline(),
    canceled: isCanceled(error),
  }
}

const isRead = (method: string) => method.toUpperCase() === 'GET'
const isUsualWait = ({ timeoutMs }: RequestFailure) => (timeoutMs ?? USUAL_TIMEOUT_MS) <= USUAL_TIMEOUT_MS
const isDiagnostic = ({ endpoint }: RequestFailure) => endpoint.startsWith('/internal/')

export const isBackgroundRequest = ({ method, path, klvrBackground }: SentRequest) =>
  klvrBackground === true || (isRead(method) && POLLED_IN_BACKGROUND.test(requestRoutePattern(path)))

export function shouldRetryRequest(failure: RequestFailure): boolean {
  if (failure.retried || failure.canceled || failure.offline || failure.background) return false
  if (!isRead(failure.method) || !isUsualWait(failure) || isDiagnostic(failure)) return false
  return failure.timedOut || failure.networkError || GATEWAY_STATUSES.includes(failure.status ?? 0)
}

/** Timeouts and network failures that count as an upgrade */
const upgradeFailures = new WeakSet<object>()

/** A gateway that answers in place of the service sends no code of its own. */
export function isServiceUpgrading(error: unknown): boolean {
  const { status = 0, body } = responseOf(error)
  const code = isRecord(body) && body.msg
  const hasCode = typeof code === 'string' && code !== ''
  return upgradeFailures.has(error as object) || (GATEWAY_STATUSES.includes(status) && !hasCode)
}

/** Failures that aren't reported: of polls while the page is hidden, and of requests by the service's operators */
const isUnheard = (failure: RequestFailure) =>
  isDiagnostic(failure) || (document.visibilityState === 'hidden' && POLLED.test(failure.endpoint))

/** Marks the failure if it means that the service is being upgraded. */
export async function classifyTransportFailure(error: RequestError) {
  const failure = describeRequestFailure(error)
  if (isUnheard(failure) || failure.offline || failure.canceled || failure.background) return
  if (failure.timedOut ? isUsualWait(failure) : failure.networkError && (await probeServiceUpgrade())) {
    upgradeFailures.add(error)
  }
}

// ---- The probe: two requests tell a gateway without a service from a missing network ----

const PROBE_KEPT_MS = 5000
let probe: { verdict: Promise<boolean>; finishedAt: number } | null = null

/** Failures at the same time share one probe, and its result counts for the next 5 seconds. */
export function probeServiceUpgrade(): Promise<boolean> {
  if (probe && Date.now() - probe.finishedAt < PROBE_KEPT_MS) return probe.verdict
  const started = { verdict: findVerdict().catch(() => false), finishedAt: Infinity }
  probe = started
  void started.verdict.then(() => {
    started.finishedAt = Date.now()
  })
  return started.verdict
}

async function findVerdict(): Promise<boolean> {
  await wait(500)
  if (isOffline() || document.visibilityState === 'hidden') return false
  const [open, opaque] = await Promise.all([askGateway('cors'), askGateway('no-cors')])
  return isGatewayAlone(open, opaque) && !isOffline()
}

type GatewayAnswer = Response | 'late' | 'failed'

function isGatewayAlone(open: GatewayAnswer, opaque: GatewayAnswer): boolean {
  if (open instanceof Response) return GATEWAY_STATUSES.includes(open.status)
  if (opaque instanceof Response) return opaque.type === 'opaque' || GATEWAY_STATUSES.includes(opaque.status)
  return open === 'failed' && opaque === 'failed'
}

async function askGateway(mode: RequestMode): Promise<GatewayAnswer> {
  const controller = new AbortController()
  const late = setTimeout(() => controller.abort(), 2500)
  try {
    return await fetch(`${API_BASE_URL}/events/config`, {
      mode,
      cache: 'no-store',
      credentials: 'omit',
      signal: controller.signal,
    })
  } catch {
    return controller.signal.aborted ? 'late' : 'failed'
  } finally {
    clearTimeout(late)
  }
}

export const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

// ---- Toasts: one for a burst of failures ----

export function notifyTransportError(error: RequestError, willRetry = false) {
  const failure = describeRequestFailure(error)
  if (isUnheard(failure)) return
  const isNetwork = failure.networkError || (failure.offline && failure.status === null)
  trackEvent('api_request_failed', {
    endpoint: failure.endpoint,
    method: failure.method.toUpperCase(),
    status: failure.status,
    reason: isNetwork ? 'network' : failure.timedOut ? 'timeout' : 'transport',
    ...(willRetry && { willRetry }),
  })
  // A banner over the page already says that there is no network.
  if (willRetry || failure.offline || failure.background) return
  if (isServiceUpgrading(error)) showTransportToast(error, 'network', SERVICE_UPGRADING_TEXT)
  else if (isNetwork) showTransportToast(error, 'network', NETWORK_UNAVAILABLE_TEXT)
  else if (failure.timedOut) showTransportToast(error, 'timeout', REQUEST_TIMEOUT_TEXT)
}

/** Failures that a general toast reports, with the toast's id */
const toastIds = new WeakMap<object, string>()

/** Call it if you handle a failure yourself: then no general toast reports it. */
export const suppressNetworkToast = (error: unknown) => void toastIds.delete(error as object)

let failures = 0
/** Shows a toast about a failure, unless a general one reports it already. Returns the id of the toast that does. */
export function toastFailure(error: unknown, text: string): string {
  const toastId = toastIds.get(error as object)
  if (toastId) return toastId
  const id = `failure-${++failures}`
  toast.error(text, { id })
  return id
}

const TOAST_PAUSE_MS = 5000
const lastToast = { network: -Infinity, timeout: -Infinity }

function showTransportToast(error: object, kind: 'network' | 'timeout', text: string) {
  if (Date.now() - lastToast[kind] < TOAST_PAUSE_MS) return
  lastToast[kind] = Date.now()
  const id = kind === 'network' ? 'network-request-error' : 'request-timeout-error'
  toastIds.set(error, id)
  // The caller handles the failure first, and may call `suppressNetworkToast`.
  setTimeout(() => {
    if (!toastIds.has(error)) return
    if (kind === 'network') toast.warning(text, { id })
    else toast.error(text, { id })
  })
}
