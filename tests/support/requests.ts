import { onTestFinished, vi } from 'vitest'

/**
 * Shows a test each request of the page, as "GET /user/17". What it answers is the answer; where it answers nothing, the
 * service is asked. How the test prepares itself stays out of it.
 */
export function watchRequests(
  onRequest: (line: string, request: RequestInit) => Promise<Response> | Response | void,
) {
  const ask = globalThis.fetch
  const watched = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, request = {}) => {
    const path = String(url).replace(/^.*?\/api/, '')
    const isOurs = /^\/(sample|auth\/csrf)/.test(path)
    return (!isOurs && (await onRequest(`${request.method ?? 'GET'} ${path}`, request))) || ask(url, request)
  })
  // A test that is tried again would otherwise ask the one who watches.
  onTestFinished(() => watched.mockRestore())
  return watched
}
