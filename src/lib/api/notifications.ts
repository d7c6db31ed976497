import { actingAs, backgroundOptions, get, post } from '../requests/requests'
import { readList, readRecord } from './forms'

/** A notice in the inbox. */
export interface AppNotification {
  id: number
  type: string
  /** The service's plain text; show it with `notificationTitle` of `useSectTerms`. */
  title: string
  /** The fields depend on `type`; older notices have a text instead. */
  content?: Record<string, unknown> | string | null
  isRead: boolean
  createdAt: string
  sortAt?: string | null
  senderId?: number | null
}

export const noticesKey = ['notices'] as const

export const notificationApi = {
  list: (page: { page: number; size: number }) =>
    readRecord<{ records: AppNotification[] }>(
      get('/notification/list', { params: page, ...backgroundOptions }),
      {
        records: [],
      },
    ),
  getUnreadCount: (userId?: number | null) =>
    get<number>('/notification/unread-count', { ...actingAs(userId), ...backgroundOptions }),
  markAllRead: (userId?: number | null) => post('/notification/read-all', {}, actingAs(userId)),
  markRead: (notificationId: number, userId?: number | null) =>
    post(`/notification/${notificationId}/read`, {}, actingAs(userId)),
}

/** The cache key and the request for the newest notices, so that all views that need them share one answer */
export const newestNoticesQuery = [
  [...noticesKey, 'newest'],
  () => notificationApi.list({ page: 1, size: 50 }),
] as const

/** Which release notes the runner has read, by their ids. */
export const systemUpdateApi = {
  listRead: () => readList<string>(get('/system-update/read')),
  markRead: (updateIds: string[]) => post('/system-update/read', { updateIds }),
}
