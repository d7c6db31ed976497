export type FailureKind =
  /** The service answered with an error status, or the client refused to send the request. */
  | 'refused'
  | 'network'
  | 'timeout'
  /** By the caller, or because the session has ended or changed */
  | 'canceled'
  /** The answer can't be the service's: it may be the sign-in page of a hotel's network. */
  | 'foreign'

/** The parts of a request that help to explain its failure */
export interface SentRequest {
  method: string
  path: string
  timeout?: number
  klvrBackground?: boolean
  klvrRetried?: boolean
}

/** Why a request failed */
export class RequestError extends Error {
  override name = 'RequestError'
  /** Only if the request was `refused` */
  readonly status?: number
  readonly body?: unknown
  request?: SentRequest

  constructor(
    readonly kind: FailureKind,
    message: string = kind,
    { status, body }: { status?: number; body?: unknown } = {},
  ) {
    super(message)
    this.status = status
    this.body = body
  }
}

/** Nobody waits for a canceled request, so its failure isn't reported. */
export const isCanceled = (error: unknown) =>
  error instanceof RequestError ? error.kind === 'canceled' : (error as Error | null)?.name === 'AbortError'

/** What the service answered to a failed request, if it did */
export const responseOf = (error: unknown): Pick<RequestError, 'status' | 'body'> =>
  error instanceof RequestError ? error : {}
