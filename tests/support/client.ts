import { sampleId, type SampleName } from '../../service/people.ts'
import { dropCsrfToken } from '../../src/lib/requests/csrf.ts'
import type { SessionGrant } from '../../src/lib/api/account.ts'
import { post } from '../../src/lib/requests/requests.ts'
import { saveStoredSession } from '../../src/lib/requests/stored-session.ts'
import { enterAccount, leaveAccount } from '@/lib/session'
import { queryClient } from '@/lib/requests/read'
import { vi } from 'vitest'

/** Signs the test's page itself in, so that the client's own requests are a sample person's. */
export async function signInPage(name: SampleName) {
  // An earlier test's belongs to another world.
  dropCsrfToken()
  const { data } = await post<SessionGrant>('/sample/sign-in', { person: name })
  const { sessionId, userInfo } = data
  await saveStoredSession({ token: null, sessionId, userInfo: JSON.stringify(userInfo) }, undefined, true)
  enterAccount(sampleId[name])
  return sampleId[name]
}

/** After a test, once nothing is on its way any more that would reach the next one */
export async function signOutPage() {
  await vi.waitUntil(() => queryClient.isFetching() === 0, { timeout: 15_000 })
  leaveAccount()
}
