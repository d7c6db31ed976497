import { isRecord } from '../checks'
import { isCanceled, RequestError, responseOf } from './request-error'

const GATEWAY_STATUSES = [502, 503, 504]

/** Whether the service's answer is missing; the request may have arrived all the same. */
export const isUnanswered = (failure: unknown): boolean =>
  failure instanceof RequestError &&
  !isCanceled(failure) &&
  (failure.status === undefined || GATEWAY_STATUSES.includes(failure.status))

/** Whether the service may have done what was asked: also after a status of 500 or more, or a cancellation */
export const mayHaveArrived = (failure: unknown): boolean =>
  isCanceled(failure) || (failure instanceof RequestError && (failure.status ?? 500) >= 500)

/**
 * Whether the failure says nothing about the request itself: it may have arrived, a proxy got it too slowly (408), or
 * there were too many requests (429).
 */
export const isInconclusive = (failure: unknown): boolean =>
  mayHaveArrived(failure) || [408, 429].includes(responseOf(failure).status ?? 0)

/**
 * Whether another attempt may succeed without a change. This includes refusals of a firewall or a proxy, which lack the
 * reason that the service always gives; but what is too large for it once is too large again.
 */
export const mayArriveLater = (failure: unknown): boolean =>
  isInconclusive(failure) ||
  (failure instanceof RequestError && failure.status !== 413 && !isRecord(failure.body))
