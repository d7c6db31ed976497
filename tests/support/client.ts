import { sampleId, type SampleName } from '../../service/people.ts'
import { dropCsrfToken } from '../../src/lib/requests/csrf.ts'
import type { SessionGrant } from '../../src/lib/api/account.ts'
import type { ApiEnvelope } from '../../src/lib/requests/envelope.ts'
import { saveStoredSession } from '../../src/lib/requests/stored-session.ts'
import { markSignedIn, markSignedOut } from '@/lib/session'
import { queryClient } from '@/lib/requests/read'
import { vi } from 'vitest'

/** Signs the test's page in as one of the sample people. */
export async function signPageInAs(name: SampleName) {
  // A CSRF token from an earlier test may belong to another world.
  dropCsrfToken()
  // Plain `fetch`, because an earlier test may be signing out at this moment, which aborts the client's own requests.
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

/** Signs the page out after a test, once its queries have ended, so that none of them disturbs the next test. */
export async function signPageOut() {
  await vi.waitUntil(() => queryClient.isFetching() === 0, 60_000)
  markSignedOut()
}
