/*
 * Gives each notice its buttons and carries out the chosen answer. `answersTo` picks the handler
 * by the kind of notice and wraps it in `once` under the notice's id. Team invitations and join
 * requests are one write each, while `joinSession` may first have to look up the session and lead
 * the runner to it. Incomplete content ends in a toast before anything is sent.
 */
import { notificationApi, noticesKey, type AppNotification } from '@/lib/api/notifications'
import { teamApi, teamKey } from '@/lib/api/team'
import { businessCodeOf } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { useOncePerRow } from '@/lib/requests/once-per-row'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { toDateKey, todayKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { useInvitationAnswer } from '@/teams/joining/invitations'
import { openTeam, openTeamPlan } from '@/teams/open'
import { assignedPlanVariant } from '@/training/entries/team-plans'
import { findTeamSession } from '@/training/teams/find-session'
import { onceAnswered, useParticipation } from '@/training/teams/taking-part'
import { contentOf, idIn, invitesToSession } from './notices/notice'

export interface NoticeAnswer {
  label: string
  isYes: boolean
  give: () => Promise<unknown>
}

const INCOMPLETE = '邀请信息不完整，请刷新通知后重试'

const JOIN_FAILED = '加入训练失败'

const WHERE_TO_JOIN = 'where-to-join'
/** Closes with the next press, because it might lie over the menu to which it leads. */
function showWhereToJoin() {
  toast.info('往下翻到「参与成员」，选一组加入', { id: WHERE_TO_JOIN })
  // With `capture` the listener also hears presses whose own handlers stop the event, and `once`
  // removes it after the first.
  addEventListener('click', () => toast.dismiss(WHERE_TO_JOIN), { once: true, capture: true })
}

/** The answers that a notice offers. `close` is called before an answer opens another view. */
export function useNoticeAnswers(close: () => void) {
  const { once, isSendingFor } = useOncePerRow()
  const invitations = useInvitationAnswer()

  const decision = useWrite(
    (requestId: number, _teamId: number, isWelcome: boolean) =>
      isWelcome ? teamApi.approveJoinRequest(requestId) : teamApi.rejectJoinRequest(requestId),
    {
      failed: '处理申请失败',
      texts: {
        'join-request-not-pending': '已经有人处理过了',
        'join-request-not-found': '这份申请已经不在了',
      },
      parallel: true,
      // An approved request changes the team as well as the notices, so both are touched.
      touches: (_, __, teamId) => [teamKey(teamId), noticesKey],
      // A failure can mean that somebody else has decided already, so the notices are loaded
      // again.
      onFailed: () => invalidate(...noticesKey),
    },
  )
  const { join } = useParticipation({ joinFailed: JOIN_FAILED })

  async function answerInvitation(notice: AppNotification, isAccepted: boolean) {
    const [id, teamId] = ['id', 'teamId'].map((field) => idIn(contentOf(notice), field))
    if (!id || !teamId) return toast.error(INCOMPLETE)
    if (!(await invitations.answer({ id, teamId, noticeId: notice.id }, isAccepted))) return
    toast.success(isAccepted ? '已加入团队' : '已拒绝邀请')
    if (!isAccepted) return
    close()
    openTeam(teamId)
  }
  async function decide(notice: AppNotification, isWelcome: boolean) {
    const [id, teamId] = ['requestId', 'teamId'].map((field) => idIn(contentOf(notice), field))
    if (!id || !teamId) return toast.error('申请信息不完整，请刷新重试')
    if (await decision.write(id, teamId, isWelcome)) toast.success(isWelcome ? '已同意' : '已拒绝')
  }
  const settle = async (notice: AppNotification) => {
    // A failed mark is ignored so that the list is still loaded again. The answer itself has been
    // given by then.
    await notificationApi.markRead(notice.id).catch(() => {})
    await invalidate(...noticesKey)
  }
  /**
   * Opens the session if the runner has to choose a group, or might not want to join any more because it is over. The
   * invitation stays until they have answered there.
   */
  async function joinSession(notice: AppNotification) {
    const teamId = idIn(contentOf(notice), 'teamId')
    // If the content names no session, the id comes from the notice's own `notificationId`.
    const planId = idIn(contentOf(notice), 'trainSetId') ?? idIn({ ...notice }, 'notificationId')
    if (!planId) return toast.error(INCOMPLETE)
    const date = toDateKey(notice.createdAt)
    try {
      // Without a team there is nothing to look up, so the day of the notice stands in as the
      // session's date.
      const plan = teamId ? await findTeamSession({ teamId, planId, date }) : { id: planId, date }
      if (!plan) toast.info('这节课已经取消了')
      else if (teamId && (plan.details?.teamPlanGroups || plan.date < todayKey())) {
        // Date strings compare in calendar order, even if one also holds a time: '2026-03-05' is
        // before '2026-03-06', while '2026-03-06T07:00' is not.
        const isOver = plan.date < todayKey()
        const hasJoined = assignedPlanVariant(plan, runnerId.value) !== null
        // A past session takes precedence over having joined, so only one of the two texts
        // appears.
        if (isOver || hasJoined) toast.info(isOver ? '这节课已经过了' : '你已经加入了')
        else showWhereToJoin()
        close()
        openTeamPlan({ teamId, planId, date: plan.date.slice(0, 10) })
        // Returning here skips the `settle` below. It is handed to `onceAnswered` instead, so the
        // invitation stays open while the runner chooses a group.
        if (!isOver && !hasJoined) return onceAnswered(planId, () => settle(notice))
      } else if (!(await join(plan))) return
      await settle(notice)
    } catch (failure) {
      // Whoever has left the team can't join any more, so that notice is settled. After other
      // failures it stays, and the runner can try again.
      if (businessCodeOf(failure) !== 'member-not-in-team')
        return toast.error(resolveErrorText(failure, JOIN_FAILED))
      toast.info('你不在这个团队里')
      await settle(notice)
    }
  }

  function answersTo(notice: AppNotification): NoticeAnswer[] {
    // Both answers to a notice share its id as key, so `isAnswering` covers yes and no together.
    const giving = (answer: () => Promise<unknown>) => () => once(notice.id, answer)
    if (invitesToSession(notice))
      return [{ label: '加入训练', isYes: true, give: giving(() => joinSession(notice)) }]
    // Whatever is neither a session invitation nor a join request is treated as a team invitation,
    // so callers should pass only notices that ask for an answer.
    const [yes, answer] =
      notice.type === 'TEAM_JOIN_REQUEST'
        ? (['同意', decide] as const)
        : (['接受', answerInvitation] as const)
    return [
      { label: yes, isYes: true, give: giving(() => answer(notice, true)) },
      { label: '拒绝', isYes: false, give: giving(() => answer(notice, false)) },
    ]
  }
  return { answersTo, isAnswering: (notice: AppNotification) => isSendingFor(notice.id) }
}
export type NoticeAnswers = ReturnType<typeof useNoticeAnswers>
