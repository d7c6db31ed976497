import {
  newestNoticesQuery,
  notificationApi,
  noticesKey,
  type AppNotification,
} from '@/lib/api/notifications'
import { rawErrorMessage } from '@/lib/requests/envelope'
import { invalidate, updateCachedEntries, usePages, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { asksForAnswer } from './notices/notice'

/** The cached notices. After changing one, call `invalidate(...noticesKey)`. */

const ALL = [...noticesKey, 'all']
const LOOK_EVERY_MS = 10_000

/** When the count changes, the lists are loaded again. */
export const useUnreadCount = () =>
  useRead([...noticesKey, 'unread'], () => notificationApi.getUnreadCount(), { every: LOOK_EVERY_MS })

export const useNewestNotices = () => useRead(...newestNoticesQuery)

export const invalidateNoticeList = () => invalidate(...ALL)
export const invalidateNotices = () =>
  Promise.all([invalidate(...newestNoticesQuery[0]), invalidateNoticeList()])

async function loadPage(_: number | null, size: number, page: number) {
  const answer = await notificationApi.list({ page, size })
  return { ...answer, data: answer.data?.records ?? [] }
}
export const useAllNotices = () => usePages<AppNotification>(ALL, loadPage)

/** A notice may have disappeared since the list was read, for instance because its comment was deleted. */
async function markReadIfThere(id: number) {
  const answer = await notificationApi.markRead(id)
  return rawErrorMessage(answer) === 'notification-not-found' ? { ...answer, code: 200 } : answer
}

/** Marks notices as read, at once on the screen. Those that need an answer stay unread until they have one. */
export function useMarkingRead() {
  const one = useWrite(markReadIfThere, {
    failed: '没能标为已读，请稍后再试',
    parallel: true,
    touches: () => [noticesKey],
    onFailed: () => invalidate(...noticesKey),
  })
  const all = useWrite(() => notificationApi.markAllRead(), {
    failed: '没能标为已读，请稍后再试',
    touches: () => [noticesKey],
    onFailed: () => invalidate(...noticesKey),
  })
  const reviseRead = (isMeant: (notice: AppNotification) => boolean) =>
    updateCachedEntries<AppNotification>(ALL, (notices) =>
      notices.map((notice) => (isMeant(notice) ? { ...notice, isRead: true } : notice)),
    )
  return {
    markRead(notice: AppNotification) {
      if (notice.isRead || asksForAnswer(notice)) return
      reviseRead(({ id }) => id === notice.id)
      void one.write(notice.id)
    },
    markAllRead() {
      reviseRead((notice) => !asksForAnswer(notice))
      void all.write()
    },
  }
}
