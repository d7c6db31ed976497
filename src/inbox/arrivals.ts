import { watch } from 'vue'
import {
  newestNoticesQuery,
  notificationApi,
  noticesKey,
  type AppNotification,
} from '@/lib/api/notifications'
import { innerPages, type PageKey, type ViewKey } from '@/lib/navigation'
import { publishNews } from '@/lib/news'
import { invalidate, useRead } from '@/lib/requests/read'
import { kindOf } from './notices/kinds'
import { contentOf, idIn } from './notices/notice'
import { invalidateNoticeList, invalidateNotices, useUnreadCount } from './reading'

/** If one notice arrives while another one is read, the unread count stays the same, and only the list tells. */
const LOOK_EVERY_MS = 30_000

/** The view on the screen, and the page that is open over it */
export interface OnScreen {
  view: ViewKey
  over: { page: PageKey; id?: number } | null
}

/** Whether the runner is already looking at the run or plan that the notice is about */
function isSeen({ type, content }: AppNotification, { view, over }: OnScreen): boolean {
  if (document.hidden) return false
  if (type === 'PLAN_READY') return view === 'training' && !over && innerPages.training === 'plan'
  const runId = idIn(contentOf({ content }), 'trainResultId')
  return runId !== null && over?.page === 'activity' && over.id === runId
}

/**
 * When notices arrive, the training, teams or injuries that they are about are loaded again. Notices about the run or
 * plan on the screen are marked as read.
 */
export function useArrivals(onScreen: () => OnScreen) {
  const { data: unreadCount } = useUnreadCount()
  watch(unreadCount, (now, before) => before !== undefined && now !== before && invalidateNotices())

  const { data: newest } = useRead(...newestNoticesQuery, { every: LOOK_EVERY_MS })
  let lastId: number | null = null
  watch(newest, async (page, earlier) => {
    if (!page) return
    const before = lastId
    lastId = Math.max(before ?? 0, ...page.records.map(({ id }) => id))
    if (before === null) return
    const arrived = page.records.filter(({ id, isRead }) => id > before && !isRead)
    const isOneGone = earlier?.records.some(({ id }) => !page.records.some((notice) => notice.id === id))
    if (arrived.length || isOneGone) void invalidateNoticeList()
    for (const subject of new Set(arrived.map((notice) => kindOf(notice).news)))
      if (subject) publishNews(subject, 'any')
    const seen = arrived.filter((notice) => isSeen(notice, onScreen()))
    if (!seen.length) return
    await Promise.allSettled(seen.map(({ id }) => notificationApi.markRead(id)))
    await invalidate(...noticesKey)
  })
}
