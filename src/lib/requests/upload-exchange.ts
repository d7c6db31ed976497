import { readJson, FOREIGN, type exchange } from './exchange'

/** An upload that tells how much of it has left, from 0 to 1: fetch doesn't say. */
export const exchangeWithProgress =
  (onProgress: (share: number) => unknown): typeof exchange =>
  ({ url, method, headers, credentials, body, timeoutMs }, signal) =>
    new Promise((answer) => {
      const request = new XMLHttpRequest()
      const end = () => request.abort()
      request.open(method, url)
      request.timeout = timeoutMs
      request.withCredentials = credentials === 'include'
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
        if (lengthComputable && total) onProgress(loaded / total)
      })
      request.addEventListener('load', () => {
        const read = readJson(request.responseText)
        const isOk = request.status >= 200 && request.status < 300
        if (isOk && read === FOREIGN) return answer({ reason: 'foreign' })
        answer({
          status: request.status,
          body: read === FOREIGN ? undefined : read,
          requestId: request.getResponseHeader('X-Request-Id'),
          backendRelease: request.getResponseHeader('X-KLVR-Release'),
        })
      })
      request.addEventListener('timeout', () => answer({ reason: 'timeout' }))
      request.addEventListener('error', () => answer({ reason: 'network' }))
      request.addEventListener('abort', () => answer({ reason: 'canceled' }))
      request.addEventListener('loadend', () => signal.removeEventListener('abort', end))
      signal.addEventListener('abort', end)
      request.send(body ?? null)
      if (signal.aborted) end()
    })
