import type { AxiosRequestConfig, AxiosResponse } from 'axios'
import { apiClient, uploadClient } from './http'
import { RefusedError } from './envelope'
import type { ApiEnvelope } from './records'

/**
 * What the groups are made of: each call sends one request and answers the envelope, a refusal's too. Absent values
 * of the query are not sent.
 */
type Answer<T> = Promise<ApiEnvelope<T>>

const bodyOf = <T>(answer: AxiosResponse<T>) => answer.data

export const get = <T = unknown>(path: string, options?: AxiosRequestConfig): Answer<T> =>
  apiClient.get<ApiEnvelope<T>>(path, options).then(bodyOf)

export const post = <T = unknown>(path: string, body?: unknown, options?: AxiosRequestConfig): Answer<T> =>
  apiClient.post<ApiEnvelope<T>>(path, body, options).then(bodyOf)

export const put = <T = unknown>(path: string, body?: unknown, options?: AxiosRequestConfig): Answer<T> =>
  apiClient.put<ApiEnvelope<T>>(path, body, options).then(bodyOf)

export const patch = <T = unknown>(path: string, body?: unknown, options?: AxiosRequestConfig): Answer<T> =>
  apiClient.patch<ApiEnvelope<T>>(path, body, options).then(bodyOf)

export const remove = <T = unknown>(path: string, options?: AxiosRequestConfig): Answer<T> =>
  apiClient.delete<ApiEnvelope<T>>(path, options).then(bodyOf)

/** Files, with a time-out that grows with their size; never sent twice by itself. */
export const upload = <T = unknown>(path: string, form: FormData, options?: AxiosRequestConfig): Answer<T> =>
  uploadClient.post<ApiEnvelope<T>>(path, form, options).then(bodyOf)

/** A file; a refusal comes in its place and is thrown with its code. */
export async function download(path: string, options?: AxiosRequestConfig): Promise<Blob> {
  const { data } = await apiClient.get<Blob | ApiEnvelope>(path, { ...options, responseType: 'blob' })
  if (data instanceof Blob) return data
  throw new RefusedError(data.msg || 'data-export-failed', data.data)
}

/** For reads that nobody waits for: a failure shows no notice and is not tried again. */
export const background = { klvrBackground: true }

/** Who acts, for callers that know it. */
export const actingAs = (userId?: number | null) => ({ params: { userID: userId || undefined } })
