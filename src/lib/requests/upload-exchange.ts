import { readAnswer, type exchange } from './exchange'

export interface ProgressListeners {
  /** The share that has been sent, from 0 to 1 */
  onSent?: (share: number) => unknown
  /** The bytes received so far */
  onReceived?: (bytes: number) => unknown
}

/** An `exchange` that reports its progress. `fetch` can't do that for uploads, and needs more memory for downloads. */
export const exchangeWithProgress =
  ({ onSent, onReceived }: ProgressListeners): typeof exchange =>
  ({ url, method, headers, credentials, body, timeoutMs, expects }, signal) =>
    new Promise((answer) => {
      const request = new XMLHttpRequest()
      const end = () => request.abort()
      request.open(method, url)
      request.timeout = timeoutMs
      request.withCredentials = credentials === 'include'
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
        if (lengthComputable && total) onSent?.(loaded / total)
      })
      request.addEventListener('progress', ({ loaded }) => onReceived?.(loaded))
      // The browser counts `timeout` from the beginning, `timeoutMs` counts from the last progress.
      const begunAt = performance.now()
      const allowMore = () => {
        request.timeout = performance.now() - begunAt + timeoutMs
      }
      for (const side of [request, request.upload]) side.addEventListener('progress', allowMore)
      if (expects !== 'json') request.responseType = 'blob'
      request.addEventListener('load', () => {
        const { status, response } = request
        const headerLines = request.getAllResponseHeaders().matchAll(/^(.+?): (.*)$/gm)
        const answered = Array.from(headerLines, ([, name, value]): [string, string] => [name!, value!])
        answer(readAnswer(new Response(response || null, { status, headers: answered }), expects))
      })
      request.addEventListener('timeout', () => answer({ reason: 'timeout' }))
      request.addEventListener('error', () => answer({ reason: 'network' }))
      request.addEventListener('abort', () => answer({ reason: 'canceled' }))
      request.addEventListener('loadend', () => signal.removeEventListener('abort', end))
      signal.addEventListener('abort', end)
      request.send(body ?? null)
      if (signal.aborted) end()
    })
