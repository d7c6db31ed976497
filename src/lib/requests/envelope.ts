import { isRecord } from '../checks'
import { RequestError, responseOf } from './request-error'

/** The form of the service's answers, and the code or text of a failure */

export interface ApiEnvelope<T = unknown> {
  code: number
  msg?: string
  message?: string
  data: T
}

export class RefusedError extends Error {
  override name = 'RefusedError'
  constructor(
    public code: string,
    /** More about the refusal, such as a suggestion */
    public data?: unknown,
  ) {
    super(code)
  }
}

/** Stands for a write's answer without a body. That alone proves no success, because a proxy may have sent it. */
export const EMPTY_ANSWER: ApiEnvelope<undefined> = Object.freeze({ code: 200, data: undefined })

/** Returns the answer if it is a success. Throws if it is a refusal or `EMPTY_ANSWER`. */
export function unwrapEnvelope<T>(envelope: ApiEnvelope<T>): ApiEnvelope<T> {
  if ((envelope as ApiEnvelope) === EMPTY_ANSWER) throw new RequestError('foreign')
  if (envelope.code === 200) return envelope
  throw new RefusedError(envelope.msg || envelope.message || 'request-failed', envelope.data)
}

/** The data of a successful answer. Throws what `unwrapEnvelope` throws. */
export const dataOf = async <T>(answer: ApiEnvelope<T> | Promise<ApiEnvelope<T>>): Promise<T> =>
  unwrapEnvelope(await answer).data

/** An answer that is made on this device, for code that expects one of the service */
export const answerWith = <T>(data: T): ApiEnvelope<T> => ({ code: 200, data })

export const isEnvelope = (body: unknown): body is ApiEnvelope =>
  isRecord(body) &&
  'code' in body &&
  ('data' in body ||
    (typeof body.code === 'number' && body.code !== 200 && ('msg' in body || 'message' in body)))

/** For paths that may answer without an envelope */
export const toEnvelope = <T>(body: unknown): ApiEnvelope<T> =>
  isEnvelope(body) ? (body as ApiEnvelope<T>) : { code: 200, msg: 'success', data: body as T }

/** The code or text of a failure: the service's, or else the client's own. Empty if there is none. */
export function rawErrorMessage(error: unknown): string {
  if (typeof error === 'string') return error
  if (!isRecord(error)) return ''
  const { body } = responseOf(error)
  const answered = isRecord(body) ? [body.msg, body.message] : []
  const texts = [...answered, error.msg, error.code, error.message]
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? ''
}

/** To compare with single codes, such as `plan-skeleton-already-running`. */
export const businessCodeOf = (error: unknown): string => rawErrorMessage(error).trim()
