import { API_BASE_URL } from '../host/api-base'
import { RequestError } from './request-error'

const TIMEOUT_MS = 10_000

/** Proves that a write comes from this page. All writes share it until an answer has the status 403. */
let token: Promise<string> | null = null

export function csrfToken(): Promise<string> {
  if (token) return token
  const fetched = fetchToken()
  token = fetched
  fetched.catch(() => {
    if (token === fetched) token = null
  })
  return fetched
}

/** After a refusal the next write fetches a new one. */
export function dropCsrfToken() {
  token = null
}

async function fetchToken(): Promise<string> {
  const controller = new AbortController()
  const late = setTimeout(() => controller.abort(), TIMEOUT_MS)
  try {
    const answer = await fetch(`${API_BASE_URL}/auth/csrf`, {
      credentials: 'include',
      cache: 'no-store',
      signal: controller.signal,
    })
    const body = answer.ok ? ((await answer.json()) as { token?: unknown; data?: { token?: unknown } }) : null
    const found = body?.data ? body.data.token : body?.token
    if (typeof found === 'string' && found) return found
  } catch {
    // Offline, too slow or unreadable.
  } finally {
    clearTimeout(late)
  }
  throw new RequestError('network', 'csrf-unavailable')
}
