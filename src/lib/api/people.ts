/*
 * Requests about other people: reports, blocks, remarks and subscriptions. Both lists pass through
 * `readList`, while the subscription status comes back as `get` delivers it. The writing calls
 * update no list here, so a caller that shows one must refresh it.
 */
import { get, post, put, remove } from '../requests/requests'
import { readList } from './forms'

/** The people whom the runner has blocked */
export const blockedPeopleKey = ['blocked-people'] as const

export const moderationApi = {
  // `report` is the request's whole body, whereas `update` below wraps its text in a record.
  reportDiscussionMessage: (messageId: number, report: object) =>
    post(`/discussion/messages/${messageId}/report`, report),
  blockUser: (userId: number) => post(`/users/${userId}/block`),
  unblockUser: (userId: number) => remove(`/users/${userId}/block`),
  listBlockedUsers: () => readList<{ userId: number; displayName: string }>(get('/users/blocked')),
}

export interface UserRemark {
  targetUserId: number
  remark: string
}
export const userRemarksKey = ['user-remarks'] as const

/** The runner's own names for others */
export const userRemarkApi = {
  list: () => readList<UserRemark>(get('/user/remarks')),
  // Sends the remark as it is, even if empty; nothing is trimmed here.
  update: (userId: number, remark: string) => put(`/user/remarks/${userId}`, { remark }),
}

/** The people whose new activities the runner is notified about */
export const followingApi = {
  getSubscriptionStatus: (userId: number) => get<boolean>(`/subscription/${userId}/status`),
  subscribeMember: (userId: number) => post(`/subscription/${userId}`),
  unsubscribeMember: (userId: number) => remove(`/subscription/${userId}`),
}
