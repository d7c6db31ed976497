import { toValue, type MaybeRefOrGetter } from 'vue'
import { RefusedError } from '@/lib/api/envelope'
import { holdAnswer, queryClient, useRead } from '@/lib/api/read'
import { bodyKey, statusApi, type BodyStatus, type MemberStatus } from '@/lib/api/status'
import { runnerId } from '@/lib/session'

/** The night comes in over the morning, and a session spends itself. */
const FRESH_MS = 10 * 60_000

/** The runner's own body status, or that of a teammate who lets the runner see it */
export const useBody = (
  userId?: MaybeRefOrGetter<number | null | undefined>,
  when: MaybeRefOrGetter<boolean> = true,
) =>
  useRead(
    () => (toValue(userId) ? [...bodyKey, toValue(userId)] : bodyKey),
    async () => {
      const teammateId = toValue(userId)
      const answer = await (teammateId ? statusApi.bodyOf(teammateId) : statusApi.body())
      if (answer.code === 200 && !answer.data?.status) throw new RefusedError('body-status-missing')
      return answer
    },
    { every: FRESH_MS, when },
  )

/** After a check-in every view shows it, without asking again. */
export async function holdStatus(status: MemberStatus) {
  const body = queryClient.getQueryData<BodyStatus>([runnerId.value, ...bodyKey])
  if (body) await holdAnswer({ ...body, status }, ...bodyKey)
}
