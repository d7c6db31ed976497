/*
 * Keeps the signed-in runner's record in `userInfo`, a ref owned by the caller, in step with the
 * service and with the copy saved on this device. Reads and changes end in `take`, which adds the
 * picture's address and stores the record only if it belongs to the current runner. A counter
 * shared by the changes and `refreshCurrentUser` keeps a slow read from overwriting a newer
 * change.
 */
import type { ShallowRef } from 'vue'
import { authApi, type EmailState, type UserInfo } from '../api/account'
import { fillAvatarUrl } from '../api/objects'
import { dataOf } from '../requests/envelope'
import { resolveErrorText } from '../requests/errors'
import { saveStoredUserInfo } from '../requests/stored-session'
import { runnerId } from '../session'
import type { Attempts, StoreResult } from './attempts'
import { RECORD_ERROR_TEXTS } from './error-texts'

/** A person's record, with the address of their picture */
export function withAvatar(record: UserInfo): UserInfo {
  // Works on a copy, so the record passed in keeps its own fields.
  const person = { ...record, avatarUrl: null }
  fillAvatarUrl(person)
  return person
}

/** The runner's own record: reads it again, changes it, and saves it on this device. */
export function useOwnRecord(userInfo: ShallowRef<UserInfo | null>, { attempt, attemptBusily }: Attempts) {
  function take(record: UserInfo): UserInfo {
    const person = withAvatar(record)
    // A record of somebody else goes back to the caller but is neither shown nor saved as the
    // runner's own.
    if (person.id !== runnerId.value) return person
    userInfo.value = person
    saveStoredUserInfo(JSON.stringify(person)).catch((failure: unknown) => {
      console.warn('The runner’s record is not kept on this device', failure)
    })
    return person
  }

  /** Counts up when a change is sent and when it ends: a read that is running at either moment is outdated. */
  let changes = 0
  async function change<T>(send: () => Promise<T>): Promise<T> {
    changes += 1
    try {
      return await send()
    } finally {
      // Also counts when the request fails, because a change without an answer may still have
      // taken effect.
      changes += 1
    }
  }

  async function refreshCurrentUser(): Promise<StoreResult<UserInfo>> {
    const id = runnerId.value
    if (id === null) return { success: false, error: '用户未登录' }
    const before = changes
    return attempt(
      async () => {
        const data = await dataOf(authApi.getUser(id))
        // A read that starts at 0 while an upload moves the counter to 1 and then 2 finds 2, drops
        // its answer and returns the current record.
        return changes === before ? take(data) : userInfo.value!
      },
      (failure) => resolveErrorText(failure, '获取用户信息失败', RECORD_ERROR_TEXTS),
    )
  }

  /** If the answer has no picture, the current one stays. */
  const updateUser = (id: number, fields: Partial<UserInfo>, actingId?: number | null) =>
    attemptBusily(
      async () => {
        const data = await dataOf(change(() => authApi.updateUser(id, fields, actingId)))
        return take({ ...data, avatarObject: data.avatarObject ?? userInfo.value?.avatarObject })
      },
      (failure) => resolveErrorText(failure, '更新用户信息失败', RECORD_ERROR_TEXTS),
    )

  const uploadAvatar = (id: number, image: File, actingId?: number | null) =>
    attemptBusily(
      async () => {
        const data = await dataOf(change(() => authApi.uploadAvatar(id, image, actingId)))
        // An answer without a picture is not enough to show the new one, so the whole record is
        // read again.
        return take(data.avatarObject ? data : await dataOf(authApi.getUser(id)))
      },
      (failure) =>
        resolveErrorText(failure, '上传头像失败', {
          ...RECORD_ERROR_TEXTS,
          402: '未授权',
          'invalid-request': '请求参数无效',
          unauthorized: '仅允许本人修改头像',
        }),
    )

  function applyEmailChange({ email, emailVerified }: EmailState) {
    if (userInfo.value) take({ ...userInfo.value, email, emailVerified })
  }

  return { refreshCurrentUser, updateUser, uploadAvatar, applyEmailChange }
}
