import { notificationApi, noticesKey, type AppNotification } from '@/lib/api/notifications'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { outbox, type OutboxDelivery } from '@/lib/outbox'
import { rawErrorMessage } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { isDateKey, todayKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { contentOf, idIn } from './notices/notice'
import { declinedSessions, type DeclinedSession } from './open'

const TIME_TO_UNDO_MS = 5000

/** Sessions that the runner is leaving. They wait in the outbox, so the inbox may be closed. */
const declined = outbox.waiting(declinedSessions)
export const isDeclining = ({ id }: AppNotification) =>
  declined.value.some(({ payload }) => payload.noticeId === id)

/** Sessions of past days can't be declined, nor can those whose notice has been read. */
export function canDecline(notice: AppNotification): boolean {
  const content = contentOf(notice)
  const isOver = isDateKey(content.date) && content.date < todayKey()
  return (
    notice.type === 'TEAM_PLAN_JOINED' && !notice.isRead && !isOver && idIn(content, 'trainSetId') !== null
  )
}

const entryIdOf = (noticeId: number) => `decline-${noticeId}`

/** Takes the runner out of a team's session. This can be undone for a moment, but not once the page is hidden. */
export function declineSession(notice: AppNotification) {
  const trainSetId = idIn(contentOf(notice), 'trainSetId')
  if (!trainSetId || isDeclining(notice)) return
  const id = entryIdOf(notice.id)
  outbox.hold(declinedSessions, { trainSetId, noticeId: notice.id }, TIME_TO_UNDO_MS, id)
  toast.success('这节课已不参加', {
    id,
    duration: TIME_TO_UNDO_MS,
    action: { label: '撤销', onClick: () => void outbox.take(declinedSessions, id) },
  })
}

export const delivery: OutboxDelivery<DeclinedSession> = {
  async send({ trainSetId, noticeId }) {
    toast.dismiss(entryIdOf(noticeId))
    const answer = await teamScheduleApi.leaveTeamTrainSet(trainSetId)
    if (answer.code === 200) return answer
    void invalidate(...noticesKey)
    return rawErrorMessage(answer) === 'user-not-participant' ? { ...answer, code: 200 } : answer
  },
  async onArrived(_, { noticeId }) {
    await notificationApi.markRead(noticeId).catch(() => {})
    await Promise.all([invalidateTraining(), invalidate(...noticesKey)])
  },
  failed: '没能退出，请稍后再试',
  endsRefused: true,
}
