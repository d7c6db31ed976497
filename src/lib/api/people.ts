import { get, post, put, remove } from '../requests/requests'

/** Reports and blocks. */
export const moderationApi = {
  reportDiscussionMessage: (messageId: number, report: object) =>
    post(`/discussion/messages/${messageId}/report`, report),
  blockUser: (userId: number) => post(`/users/${userId}/block`),
  unblockUser: (userId: number) => remove(`/users/${userId}/block`),
  listBlockedUsers: () => get<{ userId: number; displayName: string }[]>('/users/blocked'),
}

/** What the runner calls others. */
export const userRemarkApi = {
  list: () => get('/user/remarks'),
  update: (userId: number, remark: string) => put(`/user/remarks/${userId}`, { remark }),
}
