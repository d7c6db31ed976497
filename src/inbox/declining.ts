import { notificationApi, noticesKey, type AppNotification } from '@/lib/api/notifications'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { outbox, type OutboxDelivery } from '@/lib/outbox'
import { rawErrorMessage } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { isCanceled } from '@/lib/requests/request-error'
import { suppressNetworkToast } from '@/lib/requests/transport'
import { mayArriveLater } from '@/lib/requests/unanswered'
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

/** Notices whose runner has read that they are still in the session: there is another attempt every 10 seconds. */
const reported = new Set<number>()
/** Not that of the entry: a toast that was just dismissed doesn't appear again at once. */
const delayIdOf = (noticeId: number) => `${entryIdOf(noticeId)}-delay`
function reportDelay(noticeId: number, failure: unknown) {
  if (isCanceled(failure) || !mayArriveLater(failure)) return
  suppressNetworkToast(failure)
  if (reported.has(noticeId)) return
  reported.add(noticeId)
  toast.message('还没退出这节课，稍后自动再试', { id: delayIdOf(noticeId), duration: 10_000 })
}

export const delivery: OutboxDelivery<DeclinedSession> = {
  async send({ trainSetId, noticeId }) {
    toast.dismiss(entryIdOf(noticeId))
    const answer = await teamScheduleApi.leaveTeamTrainSet(trainSetId).catch((failure: unknown) => {
      reportDelay(noticeId, failure)
      throw failure
    })
    if (answer.code === 200) return answer
    void invalidate(...noticesKey)
    return rawErrorMessage(answer) === 'user-not-participant' ? { ...answer, code: 200 } : answer
  },
  async onArrived(_, { noticeId }) {
    toast.dismiss(delayIdOf(noticeId))
    await notificationApi.markRead(noticeId).catch(() => {})
    await Promise.all([invalidateTraining(), invalidate(...noticesKey)])
  },
  failed: '没能退出，请稍后再试',
  endsRefused: true,
}
