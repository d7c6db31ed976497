import { teamScheduleApi } from '@/lib/api/team-schedule'
import { reactive } from 'vue'
import { notificationApi, noticesKey, type AppNotification } from '@/lib/api/notifications'
import { rawErrorMessage, unwrapEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { changed } from '@/lib/requests/read'
import { isDateKey, todayKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { contentOf, idIn } from './notices/notice'

const TIME_TO_UNDO_MS = 5000

/** On their way out of a session, by the notice's id; the inbox may be closed meanwhile. */
const declining = reactive(new Set<number>())
export const isDeclining = ({ id }: AppNotification) => declining.has(id)

/** Nobody declines what is over. */
export function canDecline(notice: AppNotification): boolean {
  const content = contentOf(notice)
  const isOver = isDateKey(content.date) && content.date < todayKey()
  return (
    notice.type === 'TEAM_PLAN_JOINED' && !notice.isRead && !isOver && idIn(content, 'trainSetId') !== null
  )
}

/** The runner won't be there. It can be taken back for a moment, but not once the page is gone. */
export function declineSession(notice: AppNotification) {
  const trainSetId = idIn(contentOf(notice), 'trainSetId')
  if (!trainSetId || declining.has(notice.id)) return
  declining.add(notice.id)
  const toastId = `decline-${notice.id}`

  const stopWaiting = () => {
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', send)
    toast.dismiss(toastId)
  }
  async function send() {
    stopWaiting()
    try {
      const answer = await teamScheduleApi.leaveTeamTrainSet(trainSetId!)
      if (rawErrorMessage(answer) !== 'user-not-participant') unwrapEnvelope(answer)
      await notificationApi.markRead(notice.id).catch(() => {})
      await trainingChanged()
    } catch (failure) {
      toast.error(resolveErrorText(failure, '没能退出，请稍后再试'))
    }
    declining.delete(notice.id)
    await changed(...noticesKey)
  }
  const timer = setTimeout(send, TIME_TO_UNDO_MS)
  document.addEventListener('visibilitychange', send)
  toast.success('这节课已不参加', {
    id: toastId,
    duration: TIME_TO_UNDO_MS,
    action: {
      label: '撤销',
      onClick() {
        stopWaiting()
        declining.delete(notice.id)
      },
    },
  })
}
