import { computed, type MaybeRefOrGetter } from 'vue'
import { RefusedError } from '@/lib/requests/envelope'
import { planKeys } from '@/lib/api/generated-plans'
import { cacheAnswer, invalidate, queryClient, useRead } from '@/lib/requests/read'
import { bodyKey, statusApi, type BodyStatus, type MemberStatus } from '@/lib/api/status'
import { runnerId } from '@/lib/session'
import { allowanceOf, allowsRuns } from '../body/injury'
import { keyForSubject, useSubject } from '../reading/subject'

/** The night comes in over the morning, and a session spends itself. */
const FRESH_MS = 10 * 60_000

/** How the body is of whom the page is about: the runner, or a teammate who lets the runner see it */
export function useBodyStatus(when: MaybeRefOrGetter<boolean> = true) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(bodyKey, subject),
    async () => {
      const { value: seen } = subject.otherRunner
      const answer = await (seen ? statusApi.bodyOf(seen.userId!) : statusApi.body())
      if (answer.code === 200 && !answer.data?.status) throw new RefusedError('body-status-missing')
      return answer
    },
    { every: FRESH_MS, when },
  )
}

/** What the body leaves of today's plan; undefined as long as nobody knows */
export function useTrainingAllowance() {
  const { data } = useBodyStatus()
  return computed(() => data.value && allowanceOf(data.value.status.injuries))
}

/**
 * The injury for which the runner doesn't run at all, null where there is none. Undefined as long as nobody knows, also
 * where the body couldn't be read: then nobody is called well, and what is planned stands.
 */
export function useStoppingInjury() {
  const allowance = useTrainingAllowance()
  return computed(
    () => allowance.value && (allowsRuns(allowance.value.allowed) ? null : allowance.value.injury),
  )
}

/** After a check-in every view shows it, without asking again for more than what follows from it. */
export async function cacheMemberStatus(status: MemberStatus) {
  const body = queryClient.getQueryData<BodyStatus>([runnerId.value, ...bodyKey])
  if (body) await cacheAnswer({ ...body, status }, ...bodyKey)
  void invalidate(...planKeys.adaptive)
}
