import { keepPageDuring } from '../leaving'
import { RefusedError, toEnvelope, type ApiEnvelope } from './envelope'
import { send, type ApiRequest, type RequestOptions } from './http'
import type { RequiresNoLists } from './lists'
import { exchangeWithProgress, type ProgressListeners } from './upload-exchange'

/**
 * The envelope of the service's answer, also that of a refusal with status 200. An expired session and other failures
 * are thrown. If a write is answered without a body, `data` is undefined.
 */
type Answer<T> = Promise<ApiEnvelope<T>>

export const get = <T extends RequiresNoLists<T> = unknown>(path: string, options?: RequestOptions) =>
  send({ ...options, method: 'GET', path }) as Answer<T>

export const post = <T extends RequiresNoLists<T> = unknown>(
  path: string,
  data?: unknown,
  options?: RequestOptions,
) => send({ ...options, method: 'POST', path, data }) as Answer<T>

export const put = <T extends RequiresNoLists<T> = unknown>(
  path: string,
  data?: unknown,
  options?: RequestOptions,
) => send({ ...options, method: 'PUT', path, data }) as Answer<T>

export const patch = <T extends RequiresNoLists<T> = unknown>(
  path: string,
  data?: unknown,
  options?: RequestOptions,
) => send({ ...options, method: 'PATCH', path, data }) as Answer<T>

export const remove = <T extends RequiresNoLists<T> = unknown>(
  path: string,
  options?: RequestOptions & { data?: unknown },
) => send({ ...options, method: 'DELETE', path }) as Answer<T>

const UPLOAD_TIMEOUT_MS = 60_000
const BYTES_PER_SECOND = 20 * 1024

/** A minute, and a second for every started 20 KiB, but at least `minimum` */
export const uploadTimeoutMs = (bytes: number, minimum = UPLOAD_TIMEOUT_MS) =>
  Math.max(minimum, UPLOAD_TIMEOUT_MS + 1000 * Math.ceil(bytes / BYTES_PER_SECOND))

interface UploadOptions extends RequestOptions, Partial<Pick<ApiRequest, 'method'>> {
  /** Gets the share sent so far, from 0 to 1. */
  onProgress?: (share: number) => unknown
  /** The next page sends the files again if this one closes meanwhile. Otherwise, the browser asks before it does. */
  isStored?: boolean
}

/** Uploads files, with a timeout that depends on their size. */
export function upload<T extends RequiresNoLists<T> = unknown>(
  path: string,
  data: FormData,
  { onProgress, isStored = false, method = 'POST', ...options }: UploadOptions = {},
): Answer<T> {
  let bytes = 0
  for (const part of data.values()) if (typeof part !== 'string') bytes += part.size
  const timeout = uploadTimeoutMs(bytes, options.timeout)
  const exchange = onProgress && exchangeWithProgress({ onSent: onProgress })
  const begin = () => send({ ...options, method, path, data, timeout, exchange })
  return (isStored ? begin() : keepPageDuring(begin)) as Answer<T>
}

interface DownloadOptions extends Pick<ProgressListeners, 'onReceived'> {
  mayBePage?: boolean
}

/** Downloads a file. A refusal is thrown with its code. */
export async function download(
  path: string,
  { mayBePage, onReceived, ...options }: RequestOptions & DownloadOptions = {},
): Promise<Blob> {
  const expects = mayBePage ? 'file-or-page' : 'file'
  const answer = await send({
    ...options,
    method: 'GET',
    path,
    expects,
    ...(onReceived && { exchange: exchangeWithProgress({ onReceived }) }),
  })
  if (answer instanceof Blob) return answer
  const { msg, data } = answer as ApiEnvelope
  throw new RefusedError(msg || 'data-export-failed', data)
}

/** For paths that may answer without an envelope */
export const wrapInEnvelope = async <T extends RequiresNoLists<T> = unknown>(answer: Promise<unknown>) =>
  toEnvelope<T>(await answer)

/** For requests that nobody waits for, or whose caller reports failures itself: no general toast, and no retry */
export const backgroundOptions = { klvrBackground: true }

/** Tells the service who acts, if the caller knows it. */
export const actingAs = (userId?: number | null) => ({ params: { userID: userId || undefined } })
