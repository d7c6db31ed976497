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

/** Whether the failure says nothing about the request itself: it may have arrived, or there were too many requests. */
export const isInconclusive = (failure: unknown): boolean =>
  mayHaveArrived(failure) || responseOf(failure).status === 429
