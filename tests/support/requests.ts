import { onTestFinished, vi } from 'vitest'

/**
 * Calls `onRequest` for each request of the page, for example with "GET /user/17". What it returns is the answer; if it
 * returns nothing, the service answers. Requests to `/sample/…` and for the CSRF token are left out.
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
  // Otherwise a test that is retried would still call the old `onRequest`.
  onTestFinished(() => watched.mockRestore())
  return watched
}
