/*
 * Sends a runner's answer to a team's invitation and tidies up afterwards. An answer goes through
 * the guard for its row and then the write. If that succeeds, the notice is marked as read, and
 * the notices and the runner's own teams are invalidated. A refusal that shows the invitation to
 * be closed settles the notice too, but still counts as not accepted.
 */
import { notificationApi, noticesKey } from '@/lib/api/notifications'
import { teamApi } from '@/lib/api/team'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useOncePerRow } from '@/lib/requests/once-per-row'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { trackEvent } from '@/lib/telemetry'
import { invalidateOwnTeams } from '../open'

export interface Invitation {
  id: number
  teamId: number
  noticeId: number
}

/** Answers teams' invitations to the runner, each once. */
export function useInvitationAnswer() {
  // Keyed by the invitation's id, so different invitations can be answered at the same time.
  const { once, isSendingFor } = useOncePerRow()
  const { write } = useWrite(
    ({ id }: Invitation, isAccepted: boolean) =>
      isAccepted ? teamApi.acceptInvitation(id) : teamApi.rejectInvitation(id),
    {
      failed: '操作失败，请重试',
      parallel: true,
      // These codes mean that the invitation is no longer open.
      onFailed: (failure, invitation) =>
        businessCodeOf(failure).startsWith('invitation-') && settle(invitation),
    },
  )
  async function settle({ noticeId }: Invitation) {
    // A failure here is swallowed, so that the notices are still invalidated and an accepted
    // answer still returns true.
    await notificationApi.markRead(noticeId).catch(() => {})
    await invalidate(...noticesKey)
  }
  async function send(invitation: Invitation, isAccepted: boolean) {
    if (!(await write(invitation, isAccepted))) return false
    if (isAccepted) trackEvent('team_invite_joined', { teamId: invitation.teamId })
    await Promise.all([settle(invitation), invalidateOwnTeams()])
    return true
  }
  return {
    isAnswering: ({ id }: Invitation) => isSendingFor(id),
    /** Whether the service accepted the answer */
    answer: async (invitation: Invitation, isAccepted: boolean): Promise<boolean> =>
      (await once(invitation.id, () => send(invitation, isAccepted))) ?? false,
  }
}
