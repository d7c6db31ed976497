import type { SampleName } from '../../service/people.ts'
import type { ApiEnvelope } from '../../src/lib/requests/envelope'

/**
 * Calls a test's service as one of the sample people, the way the native app does:
 *   const captain = clientFor(await startService(), 'captain')
 *   const { code, data } = await captain('GET', '/team/my')
 */
export function clientFor({ url }: { url: string }, person: SampleName) {
  async function send(method: string, path: string, body?: unknown, token?: string) {
    const isForm = body instanceof FormData
    const answer = await fetch(`${url}/api${path}`, {
      method,
      headers: {
        'X-KLVR-Session-Mode': 'bearer',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(body !== undefined && !isForm && { 'Content-Type': 'application/json' }),
      },
      body: isForm ? body : JSON.stringify(body),
    })
    return { status: answer.status, ...(await answer.json()) }
  }
  const signedIn = send('POST', '/sample/sign-in', { person })
  signedIn.catch(() => {})
  return async <T = unknown>(method: string, path: string, body?: unknown) => {
    const { data } = await signedIn
    return (await send(method, path, body, data.token)) as ApiEnvelope<T> & { status: number }
  }
}
