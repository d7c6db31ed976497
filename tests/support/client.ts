import { sampleId, type SampleName } from '../../service/people.ts'
import { dropCsrfToken } from '../../src/lib/requests/csrf.ts'
import type { SessionGrant } from '../../src/lib/api/account.ts'
import type { ApiEnvelope } from '../../src/lib/requests/envelope.ts'
import { saveStoredSession } from '../../src/lib/requests/stored-session.ts'
import { markSignedIn, markSignedOut } from '@/lib/session'
import { queryClient } from '@/lib/requests/read'
import { vi } from 'vitest'

/** Signs the test's page itself in, so that the client's own requests are a sample person's. */
export async function signInPage(name: SampleName) {
  // An earlier test's belongs to another world.
  dropCsrfToken()
  // Not by the client's own way: on a busy machine an earlier test's session may end just now, and this request with it.
  const answer = await fetch('/api/sample/sign-in', {
    method: 'POST',
    credentials: 'include',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ person: name }),
  })
  const { data }: ApiEnvelope<SessionGrant> = await answer.json()
  const { sessionId, userInfo } = data
  await saveStoredSession({ token: null, sessionId, userInfo: JSON.stringify(userInfo) }, undefined, true)
  markSignedIn(sampleId[name])
  return sampleId[name]
}

/** After a test, once nothing is on its way any more that would reach the next one */
export async function signOutPage() {
  await vi.waitUntil(() => queryClient.isFetching() === 0, { timeout: 15_000 })
  markSignedOut()
}
