import { computed } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { useConfirmDialog } from '@/lib/confirm'
import { openView } from '@/lib/navigation'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { onAccountChange, runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { useOwnDays } from '../days/own-days'
import { unfinishedSessions } from '../days/sessions'
import { assignedPlanVariant } from '../entries/team-plans'
import { invalidateTraining, readTraining } from '../reading'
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

/** For invitations that are answered in the session itself: what happens once the runner has joined or declined it */
const afterAnswer = new Map<number, () => unknown>()
onAccountChange(() => afterAnswer.clear())
export const onceAnswered = (planId: number, act: () => unknown) => void afterAnswer.set(planId, act)

export function useParticipation({ joinFailed = '加入失败，请重试' } = {}) {
  const { confirm } = useConfirmDialog()
  const { calendarOf } = useOwnDays()
  const joining = useWrite(succeedsIfDone(teamScheduleApi.joinTeamTrainSet, 'user-already-participant'), {
    failed: joinFailed,
    // The inbox may list several invitations.
    parallel: true,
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
    afterAnswer.get(plan.id)?.()
    afterAnswer.delete(plan.id)
    await invalidateTraining({ days: [plan.date] })
    if (answer.data) return { ...plan, ...answer.data }
    const { id: planId, teamId, date } = plan
    return (await findTeamSession({ teamId: teamId!, planId, date }).catch(() => null)) ?? plan
  }
  /** Names another run on the same day: the team doesn't know of it, and both may be too much. */
  async function reportJoined({ id, teamId, date }: TrainSet) {
    const day = date.slice(0, 10)
    const training = await readTraining({ dateFrom: day, dateTo: day }).catch(() => null)
    const other = unfinishedSessions(training ? calendarOf(training).day(day).sessions : []).find(
      ({ isRun, outcome, plan }) =>
        isRun && outcome === 'ahead' && !(plan.id === id && plan.teamId === teamId),
    )
    if (!other) return toast.success('成功加入训练，课在你的日历里')
    // A name with figures, such as 4 × 2500 米, says enough, and the toast is narrow.
    const otherText = /\d/.test(other.name) ? other.name : `${other.name} ${other.target}`.trim()
    toast.success(`成功加入训练。那天你还有「${otherText}」`, {
      action: { label: '看那天', onClick: () => openView('training', { focus: 'calendar', day }) },
    })
  }

  return {
    isSending: computed(() => [joining, declining, choosing].some(({ isSending }) => isSending.value)),
    async join(plan: TrainSet) {
      const joined = await done(await joining.write(plan.id), plan)
      if (joined) void reportJoined(joined)
      return joined
    },
    async chooseGroup(plan: TrainSet, groupId: string) {
      const joined = await done(await choosing.write(plan.id, groupId, runnerId.value!), plan)
      if (joined && !assignedPlanVariant(plan, runnerId.value)) void reportJoined(joined)
      return joined
    },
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
