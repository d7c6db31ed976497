import { isCanceled, RequestError, responseOf } from './request-error'

const GATEWAY_STATUSES = [502, 503, 504]

/** The service never said what became of the request: it may have arrived, and its answer was lost. */
export const isUnanswered = (failure: unknown): boolean =>
  failure instanceof RequestError &&
  !isCanceled(failure) &&
  (failure.status === undefined || GATEWAY_STATUSES.includes(failure.status))

/** Also a service that broke down over it, or was no longer listened to, may have done it. */
export const mayHaveArrived = (failure: unknown): boolean =>
  isCanceled(failure) || (failure instanceof RequestError && (failure.status ?? 500) >= 500)

/** A service that stumbles, or that a whole team asks at once, has said nothing about what was asked for. */
export const isInconclusive = (failure: unknown): boolean =>
  mayHaveArrived(failure) || responseOf(failure).status === 429
