import { personName } from '../person-name'
import { onAccountChange } from '../session'
import type { ObjectRef } from './records'
import { actingAs, backgroundOptions, get, post, put, remove, upload } from '../requests/requests'

/** An account. For other people, the service sends only the public fields. */
export interface UserInfo {
  id: number
  name: string
  nickname?: string | null
  email?: string | null
  emailVerified?: boolean | null
  gender?: string | null
  timezone?: string | null
  createdAt?: string | null
  avatarUrl?: string | null
  avatarObject?: ObjectRef | null
  /** The voice in which the coach answers */
  coachTone?: string | null
}

/**
 * A session that the service has granted. The native app continues with `token`. A browser has a cookie instead, and
 * `sessionId` identifies its session.
 */
export interface SessionGrant {
  token?: string | null
  sessionId?: string | null
  userInfo: UserInfo
}

export interface Registration {
  name: string
  password: string
  nickname: string
  email: string
  gender: string
  avatarUrl: string
  verificationCode: string
}

/** Deleting years of training takes time. */
const DELETION_TIMEOUT_MS = 180_000

export const authApi = {
  loginByName: (credentials: { name: string; password: string }) =>
    post<SessionGrant>('/login/name', credentials),
  /** Whether anybody is signed in, and who. */
  session: () => get<SessionGrant>('/auth/session', { klvrAuthProbe: true }),
  refresh: () => post<SessionGrant>('/login/refresh', {}),
  /** In the background, because the `user` store handles a failure itself */
  logout: () => post<{ ok?: boolean }>('/logout', {}, { klvrEndsSession: true, klvrBackground: true }),

  sendVerificationCode: (email: string, purpose: string) =>
    post('/email-verification/code', { email, purpose }),
  resetPassword: (reset: { email: string; code: string; newPassword: string }) =>
    post('/user/password/reset', reset),
  verifyPassword: (password: string) => post('/user/password/verify', { password }),
  changePassword: (change: { currentPassword: string; newPassword: string }) =>
    post<SessionGrant>('/user/password/change', change),

  sendEmailChangeCode: (change: { currentPassword: string; newEmail: string }) =>
    post('/user/email/change-code', change),
  changeEmail: (change: { currentPassword: string; newEmail: string; code: string }) =>
    post<EmailState>('/user/email/change', change),
  sendEmailVerifyCode: (password: string) => post('/user/email/verify-code', { password }),
  verifyEmail: (currentPassword: string, code: string) =>
    post<EmailState>('/user/email/verify', { currentPassword, code }),

  createUser: (registration: Registration) => post<UserInfo>('/user', registration),
  getUser: (id: number) => get<UserInfo>(`/user/${id}`),
  // In the background, because the callers report a failure themselves
  updateUser: (id: number, changes: Partial<UserInfo>, actingId?: number | null) =>
    put<UserInfo>(`/user/${id}`, changes, { ...actingAs(actingId), ...backgroundOptions }),
  /** `again`: the first answer was lost, so an expired session may mean that the account is gone already. */
  deleteUser: (id: number, actingId?: number | null, again = false) =>
    remove(`/user/${id}`, {
      ...actingAs(actingId),
      ...backgroundOptions,
      timeout: DELETION_TIMEOUT_MS,
      klvrEndsSession: again,
    }),
  uploadAvatar(id: number, image: File, actingId?: number | null) {
    const form = new FormData()
    form.append('file', image)
    return upload<UserInfo>(`/user/${id}/avatar`, form, { ...actingAs(actingId), ...backgroundOptions })
  },
}

export interface EmailState {
  email: string
  emailVerified: boolean
}

// ---- Names by id ----

const MAX_KEPT_NAMES = 200
const displayNames = new Map<number, string>()

export const clearUserDisplayNameCache = () => displayNames.clear()
onAccountChange(clearUserDisplayNameCache)

export async function getUserDisplayName(id: number): Promise<string> {
  const kept = displayNames.get(id)
  if (kept) return kept
  const placeholder = `用户${id}`
  try {
    const { code, data } = await authApi.getUser(id)
    if (code !== 200 || !data) return placeholder
    const name = personName(data) || placeholder
    if (displayNames.size >= MAX_KEPT_NAMES) displayNames.delete(displayNames.keys().next().value!)
    displayNames.set(id, name)
    return name
  } catch (error) {
    console.warn('Failed to fetch user', id, error)
    return placeholder
  }
}
