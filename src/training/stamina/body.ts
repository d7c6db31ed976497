import { computed, type MaybeRefOrGetter } from 'vue'
import { RefusedError } from '@/lib/requests/envelope'
import { planKeys } from '@/lib/api/generated-plans'
import { cacheAnswer, invalidate, queryClient, useRead } from '@/lib/requests/read'
import { bodyKey, statusApi, type BodyStatus, type MemberStatus } from '@/lib/api/status'
import { runnerId } from '@/lib/session'
import { allowanceOf, allowsRuns } from '../body/injury'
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

/** How much training the runner's injuries permit, and the one that limits it most; undefined if unknown */
export function useTrainingAllowance() {
  const { data } = useBodyStatus()
  return computed(() => data.value && allowanceOf(data.value.status.injuries))
}

/** The injury that rules out running; null without one, undefined if the runner's status isn't known */
export function useStoppingInjury() {
  const allowance = useTrainingAllowance()
  return computed(
    () => allowance.value && (allowsRuns(allowance.value.allowed) ? null : allowance.value.injury),
  )
}

/** Shows the status from a check-in at once, and reads the suggested easing again, which follows from it. */
export async function cacheOwnStatus(status: MemberStatus) {
  const body = queryClient.getQueryData<BodyStatus>([runnerId.value, ...bodyKey])
  if (body) await cacheAnswer({ ...body, status }, ...bodyKey)
  void invalidate(...planKeys.adaptive)
}
