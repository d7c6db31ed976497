import { computed } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { useConfirmDialog } from '@/lib/confirm'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '../reading'
import { findTeamSession } from './find-session'

/** Whether the runner comes to a team's session, and in which group. Every view that shows it is updated. */

/**
 * After a failure, training is read again: a request without an answer may have arrived, and a refusal may mean that
 * something changed elsewhere.
 */
const common = { texts: { 'team-plan-not-open': '这节课没有开放加入' }, onFailed: () => invalidateTraining() }

/** Also succeeds if the runner had already joined or left */
const succeedsIfDone =
  (send: (id: number) => Promise<ApiEnvelope<TrainSet>>, code: string) => async (id: number) => {
    const answer = await send(id)
    return answer.code !== 200 && answer.msg === code ? { ...answer, code: 200 } : answer
  }

export function useParticipation() {
  const { confirm } = useConfirmDialog()
  const joining = useWrite(succeedsIfDone(teamScheduleApi.joinTeamTrainSet, 'user-already-participant'), {
    failed: '加入失败，请重试',
    ...common,
  })
  const declining = useWrite(succeedsIfDone(teamScheduleApi.leaveTeamTrainSet, 'user-not-participant'), {
    failed: '退出失败，请稍后重试',
    ...common,
  })
  const choosing = useWrite(teamScheduleApi.selectTeamPlanGroup, {
    failed: '选组失败，请重试',
    ...common,
  })
  /** The session as it is now, or `plan` if it can't be read; null if the runner cancelled or sending failed. */
  async function done(answer: ApiEnvelope<TrainSet | null> | null, plan: TrainSet): Promise<TrainSet | null> {
    if (!answer) return null
    await invalidateTraining({ days: [plan.date] })
    if (answer.data) return { ...plan, ...answer.data }
    const { id: planId, teamId, date } = plan
    return (await findTeamSession({ teamId: teamId!, planId, date }).catch(() => null)) ?? plan
  }

  return {
    isSending: computed(() => [joining, declining, choosing].some(({ isSending }) => isSending.value)),
    join: async (plan: TrainSet) => done(await joining.write(plan.id), plan),
    chooseGroup: async (plan: TrainSet, groupId: string) =>
      done(await choosing.write(plan.id, groupId, runnerId.value!), plan),
    async decline(plan: TrainSet) {
      const isWanted = await confirm({
        title: '不参加这节课？',
        description: '将从你的日历移除，可重新参加，并通知群主和管理员。',
        confirmText: '不参加',
        variant: 'destructive',
      })
      const answer = isWanted ? await declining.write(plan.id) : null
      if (answer) toast.success('已标记不参加')
      return done(answer, plan)
    },
  }
}
