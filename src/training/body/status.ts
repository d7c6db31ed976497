import { computed, type MaybeRefOrGetter } from 'vue'
import { RefusedError } from '@/lib/requests/envelope'
import { planKeys } from '@/lib/api/generated-plans'
import { cacheAnswer, invalidate, queryClient, useRead } from '@/lib/requests/read'
import { bodyKey, statusApi, type BodyStatus, type MemberStatus } from '@/lib/api/status'
import { runnerId } from '@/lib/session'
import { allowanceOf, allowsRuns, leastAllowed } from './injury'
import { useSuggestedEasing } from '../plan/easing'
import { keyForSubject, useSubject } from '../reading/subject'

/** How often the status is read again: the night's data arrive in the morning, and training uses up stamina. */
const FRESH_MS = 10 * 60_000

/** The body status of the runner whom the page is about: the viewer, or another runner who shares it */
export function useBodyStatus(when: MaybeRefOrGetter<boolean> = true) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(bodyKey, subject),
    async () => {
      const { value: other } = subject.otherRunner
      const answer = await (other ? statusApi.bodyOf(other.userId!) : statusApi.body())
      if (answer.code === 200 && !answer.data?.status) throw new RefusedError('body-status-missing')
      return answer
    },
    { every: FRESH_MS, when },
  )
}

/**
 * How much training is allowed today, given the runner's injuries and what they told the coach; undefined if the injuries
 * aren't known
 */
export function useTrainingAllowance() {
  const { otherRunner } = useSubject()
  const { data } = useBodyStatus()
  const { prohibition } = useSuggestedEasing(() => !otherRunner.value)
  return computed(() => {
    if (!data.value) return undefined
    const byCoach = otherRunner.value ? null : prohibition.value
    return leastAllowed([allowanceOf(data.value.status.injuries).allowed, byCoach?.allowed ?? 'all'])
  })
}

/** Whether the runner may run today; undefined if that isn't known */
export function useMayRun() {
  const allowed = useTrainingAllowance()
  return computed(() => allowed.value && allowsRuns(allowed.value))
}

/** Shows the status from a check-in at once, and reads the suggested easing again, which follows from it. */
export async function cacheOwnStatus(status: MemberStatus) {
  const body = queryClient.getQueryData<BodyStatus>([runnerId.value, ...bodyKey])
  if (body) await cacheAnswer({ ...body, status }, ...bodyKey)
  void invalidate(...planKeys.adaptive)
}
