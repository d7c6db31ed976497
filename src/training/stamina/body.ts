import { computed, type MaybeRefOrGetter } from 'vue'
import { RefusedError } from '@/lib/requests/envelope'
import { planKeys } from '@/lib/api/generated-plans'
import { changed, holdAnswer, queryClient, useRead } from '@/lib/requests/read'
import { bodyKey, statusApi, type BodyStatus, type MemberStatus } from '@/lib/api/status'
import { runnerId } from '@/lib/session'
import { leaveOf, leavesRuns } from '../body/injury'
import { keyOf, useSubject } from '../reading/subject'

/** The night comes in over the morning, and a session spends itself. */
const FRESH_MS = 10 * 60_000

/** How the body is of whom the page is about: the runner, or a teammate who lets the runner see it */
export function useBody(when: MaybeRefOrGetter<boolean> = true) {
  const subject = useSubject()
  return useRead(
    () => keyOf(bodyKey, subject),
    async () => {
      const { value: seen } = subject.seen
      const answer = await (seen ? statusApi.bodyOf(seen.userId!) : statusApi.body())
      if (answer.code === 200 && !answer.data?.status) throw new RefusedError('body-status-missing')
      return answer
    },
    { every: FRESH_MS, when },
  )
}

/** What the body leaves of today's plan; undefined as long as nobody knows */
export function useLeave() {
  const { data } = useBody()
  return computed(() => data.value && leaveOf(data.value.status.injuries))
}

/**
 * The injury for which the runner doesn't run at all, null where there is none. Undefined as long as nobody knows, also
 * where the body couldn't be read: then nobody is called well, and what is planned stands.
 */
export function useStopped() {
  const leave = useLeave()
  return computed(() => leave.value && (leavesRuns(leave.value.left) ? null : leave.value.injury))
}

/** After a check-in every view shows it, without asking again for more than what follows from it. */
export async function holdStatus(status: MemberStatus) {
  const body = queryClient.getQueryData<BodyStatus>([runnerId.value, ...bodyKey])
  if (body) await holdAnswer({ ...body, status }, ...bodyKey)
  void changed(...planKeys.adaptive)
}
