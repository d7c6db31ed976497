import type { ApiEnvelope } from '../../src/lib/api/records.ts'
import { sampleId, type SampleName } from '../../service/people.ts'
import { openSession } from '../../service/sessions.ts'
import type { World } from '../../service/world.ts'

/**
 * Calls a test's service as one of the sample people, the way the native shell does:
 *   const captain = callsOf(await startService(), 'captain')
 *   const { code, data } = await captain('GET', '/team/my')
 */
export function callsOf({ url, world }: { url: string; world: World }, name: SampleName) {
  const { token } = openSession(world, sampleId[name])
  return async <T = unknown>(method: string, path: string, body?: unknown) => {
    const isForm = body instanceof FormData
    const answer = await fetch(`${url}/api${path}`, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        ...(body !== undefined && !isForm && { 'Content-Type': 'application/json' }),
      },
      body: isForm ? body : JSON.stringify(body),
    })
    return { status: answer.status, ...((await answer.json()) as ApiEnvelope<T>) }
  }
}
