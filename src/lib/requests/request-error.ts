export type FailureKind =
  /** The answer has an error status, or the client refused to send the request. */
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
  /** Only set, like `body`, if the request was `refused` */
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

/** The answer to a `refused` request; empty for other failures */
export const responseOf = (error: unknown): Pick<RequestError, 'status' | 'body'> =>
  error instanceof RequestError ? error : {}
