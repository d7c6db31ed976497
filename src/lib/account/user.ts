import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { ACCOUNT_ERROR_TEXTS, LOGIN_ERROR_TEXTS, RECORD_ERROR_TEXTS } from './error-texts'
import { authApi, type EmailState, type Registration, type SessionGrant, type UserInfo } from '../api/account'
import { fillAvatarUrl } from '../api/objects'
import { syncUserTimeZone } from './clock'
import { forgetRunner } from '../kept'
import { readBrowserSessionRecord } from '../requests/browser-session'
import { resolveErrorText } from '../requests/errors'
import { AuthExpiredError, businessCodeOf, unwrapEnvelope } from '../requests/http'
import { readAllAgain } from '../requests/read'
import { isCanceled } from '../requests/request-error'
import {
  clearStoredSession,
  completePendingLogout,
  getStoredAuthToken,
  preparePendingLogout,
  readStoredSession,
  restorePendingLogout,
  saveStoredSession,
  saveStoredUserInfo,
  usesBearerSession,
} from '../requests/stored-session'
import {
  beginSessionTransition,
  enterAccount,
  getSessionEpoch,
  onAccountChange,
  runnerId,
  signOutHere,
} from '../session'
import { setSessionKeeper } from '../requests/session-expiry'
import { isUnanswered } from '../requests/unanswered'
import { dropEvents } from '../telemetry'

export type { UserInfo } from '../api/account'

/** How a store's action ended; `error` is a text for the runner. */
export interface StoreResult<T = unknown> {
  success: boolean
  error: string | null
  data?: T
}

const SESSION_CHANGED = '登录状态已变化'
const LOGOUT_UNFINISHED = '退出尚未完成，请联网后重试'

/** The service's word on a person, with the address of their picture. */
function withAvatar(record: UserInfo): UserInfo {
  const person = { ...record, avatarUrl: null }
  fillAvatarUrl(person)
  return person
}

/** Who is signed in, and how they come and go. */
export const useUserStore = defineStore('user', () => {
  const userInfo = shallowRef<UserInfo | null>(null)
  /** The text of the last failure. */
  const error = ref<string | null>(null)
  /** The start could not tell who is signed in, or the service has yet to confirm a sign-out: try again later. */
  const authRecoveryPending = ref(false)
  const authRestoring = ref(false)
  const actionsRunning = ref(0)
  /** Sign-ins and sign-outs of this page; while one runs nothing else decides over the session. */
  let transitionsRunning = 0
  /** The password is being changed: this session ends, and its successor is on the way. */
  let isReplacing = false

  const isLoggedIn = computed(() => runnerId.value !== null)

  watch(userInfo, syncUserTimeZone, { flush: 'sync' })
  onScopeDispose(
    onAccountChange(() => {
      userInfo.value = null
      error.value = null
      authRecoveryPending.value = false
    }),
  )
  setSessionKeeper({
    isSettling: () => transitionsRunning > 0 || authRestoring.value,
    isReplacing: () => isReplacing,
    restore: initAuth,
  })

  /** An action's failure is a text, never an exception. */
  async function attempt<T>(
    action: () => Promise<T>,
    textOf: (failure: unknown) => string,
  ): Promise<StoreResult<T>> {
    const epoch = getSessionEpoch()
    error.value = null
    try {
      return { success: true, error: null, data: await action() }
    } catch (failure) {
      if (getSessionEpoch() !== epoch) return { success: false, error: SESSION_CHANGED }
      error.value = textOf(failure)
      return { success: false, error: error.value }
    }
  }

  /** The same, while the forms stand still. */
  const attemptBusily: typeof attempt = async (action, textOf) => {
    actionsRunning.value += 1
    const result = await attempt(action, textOf)
    actionsRunning.value -= 1
    return result
  }

  async function settle<T>(transition: () => Promise<T>): Promise<T> {
    transitionsRunning += 1
    try {
      return await transition()
    } finally {
      transitionsRunning -= 1
    }
  }

  // ---- Coming ----

  /** Finishes a sign-out that the service never confirmed, or takes up the session that this device holds. */
  async function initAuth() {
    if (transitionsRunning || authRestoring.value || isLoggedIn.value) return
    const epoch = getSessionEpoch()
    authRestoring.value = true
    authRecoveryPending.value = false
    try {
      const pendingLogout = await restorePendingLogout()
      if (pendingLogout !== null) await finishLogout(pendingLogout)
      // Somebody may have signed in since, and the answer was lost.
      await restoreSession()
    } catch {
      // An expired session has begun another epoch, and there is nothing to try again.
      authRecoveryPending.value = getSessionEpoch() === epoch
    } finally {
      authRestoring.value = false
    }
  }

  async function restoreSession() {
    const epoch = getSessionEpoch()
    const stored = await readStoredSession()
    if (getSessionEpoch() !== epoch || (usesBearerSession() && !stored)) return
    const known = readBrowserSessionRecord()?.revision
    const { code, data } = await authApi.session()
    // What the tabs agreed on is old where the browser's cookie is of another session, unless one of them spoke meanwhile.
    const isNewer = readBrowserSessionRecord()?.revision === known
    if (code !== 200 || !(await adoptSession(data, epoch, false, isNewer))) return
    void refreshCurrentUser()
    void renewSession()
  }

  async function renewSession() {
    const epoch = getSessionEpoch()
    try {
      await adoptSession(unwrapEnvelope(await authApi.refresh()).data, epoch)
    } catch {
      // The session lasts a while yet.
    }
  }

  /**
   * Takes up a granted session and tells whether it did. A change of password begins a transition, which ends whatever
   * is in flight under the old one; a fresh sign-in wins over other tabs and over an unfinished sign-out. Fails when
   * the browser's other tabs have moved on, or when the phone stores nothing.
   */
  async function adoptSession(
    { token, sessionId, userInfo: granted }: SessionGrant,
    forEpoch = getSessionEpoch(),
    beginsTransition = false,
    isFreshSignIn = false,
  ): Promise<boolean> {
    if (forEpoch !== getSessionEpoch()) return false
    const kept = token || getStoredAuthToken()
    if (usesBearerSession() ? !kept : !sessionId) return false
    const epoch = beginsTransition ? beginSessionTransition() : forEpoch
    const person = withAvatar(granted)
    await saveStoredSession(
      { token: kept, sessionId, userInfo: JSON.stringify(person) },
      epoch,
      isFreshSignIn,
    )
    if (epoch !== getSessionEpoch()) return false
    enterAccount(person.id)
    userInfo.value = person
    authRecoveryPending.value = false
    return true
  }

  async function login(credentials: { name: string; password: string }): Promise<StoreResult> {
    authRecoveryPending.value = false
    const epoch = beginSessionTransition()
    const signIn = async () => {
      const { data } = unwrapEnvelope(await authApi.loginByName(credentials))
      if (!(await adoptSession(data, epoch, false, true))) throw new Error('登录失败')
      void refreshCurrentUser()
    }
    return settle(() =>
      attemptBusily(signIn, (failure) => resolveErrorText(failure, '登录失败', LOGIN_ERROR_TEXTS)),
    )
  }

  /** Tells whether a change whose answer was lost has been made: then the password opens the door. */
  async function trySignIn(name: string, password: string) {
    const answer = await authApi.loginByName({ name, password }).catch(() => null)
    return answer?.code === 200 ? answer : null
  }

  /** Ends every other session; this device goes on with the one that the answer brings. */
  const changePassword = (change: { currentPassword: string; newPassword: string }) =>
    settle(async () => {
      const epoch = getSessionEpoch()
      isReplacing = true
      try {
        const answer = await authApi.changePassword(change).catch(async (failure) => {
          const name = userInfo.value?.name
          const signIn = name && isUnanswered(failure) && (await trySignIn(name, change.newPassword))
          if (!signIn) throw failure
          return signIn
        })
        if (answer.code !== 200) return answer
        await adoptSession(answer.data, epoch, true).catch((failure: unknown) => {
          console.warn('The new session is not kept on this device', failure)
        })
        // What was on its way ended with the old session.
        void readAllAgain()
        return answer
      } finally {
        isReplacing = false
      }
    })

  // ---- Going ----

  /** Signs out here at once, and with the service when it can be reached: until then that stays on record. */
  async function logout(): Promise<StoreResult> {
    const epoch = beginSessionTransition()
    return settle(async () => {
      try {
        const marker = await preparePendingLogout(epoch)
        if (marker === null) return { success: false, error: SESSION_CHANGED }
        signOutHere()
        await finishLogout(marker)
        return { success: true, error: null }
      } catch {
        if (getSessionEpoch() !== epoch) return { success: false, error: SESSION_CHANGED }
        if (!isLoggedIn.value) {
          authRecoveryPending.value = true
          await clearStoredSession()
        }
        return { success: false, error: LOGOUT_UNFINISHED }
      }
    })
  }

  async function finishLogout(marker: string) {
    const epoch = getSessionEpoch()
    await endSessionOnService()
    await completePendingLogout(marker)
    if (getSessionEpoch() === epoch) await clearStoredSession()
  }

  async function endSessionOnService() {
    const epoch = getSessionEpoch()
    try {
      const { code, data } = await authApi.logout()
      if (code !== 200 || data?.ok !== true) throw new Error('logout-unconfirmed')
    } catch (failure) {
      // A session that has expired, or given way to another, is as good as ended.
      const isOver = failure instanceof AuthExpiredError || isCanceled(failure)
      if (!isOver || getSessionEpoch() !== epoch) throw failure
    }
  }

  /** Also when the account was gone already: after a lost answer its session, which ended with it, tells. */
  async function endAccount(id: number, actingId?: number | null, again = false): Promise<void> {
    try {
      unwrapEnvelope(await authApi.deleteUser(id, actingId, again))
    } catch (failure) {
      const hasEnded = again && failure instanceof AuthExpiredError
      if (hasEnded || businessCodeOf(failure) === 'user-not-found') return
      if (again || !isUnanswered(failure)) throw failure
      await endAccount(id, actingId, true)
    }
  }

  const deleteAccount = (id: number, actingId?: number | null) =>
    attemptBusily(
      async () => {
        await endAccount(id, actingId)
        // The browser's other tabs hear of it as of any goodbye.
        const goodbye = await preparePendingLogout().catch(() => null)
        signOutHere()
        forgetRunner(id)
        dropEvents()
        if (goodbye !== null) await completePendingLogout(goodbye)
        await clearStoredSession()
      },
      (failure) =>
        resolveErrorText(failure, '删除账号失败', {
          ...RECORD_ERROR_TEXTS,
          402: '无权删除该账号',
          unauthorized: '仅允许删除当前登录账号',
        }),
    )

  // ---- An account before anybody is signed in ----

  /** The name of an account that may have been made: its answer never came. */
  let lostName: string | null = null
  const register = (registration: Registration) =>
    attemptBusily(
      async () => {
        const { name, password } = registration
        try {
          unwrapEnvelope(await authApi.createUser(registration))
        } catch (failure) {
          if (isUnanswered(failure)) lostName = name
          // If it was, the password opens it; else the name is somebody else's.
          const isKnown = name === lostName && businessCodeOf(failure) === 'name-duplicated'
          if (!isKnown || !(await trySignIn(name, password))) throw failure
        }
      },
      (failure) => resolveErrorText(failure, '注册失败', ACCOUNT_ERROR_TEXTS),
    )

  const sendVerificationCode = (email: string, purpose: string) =>
    attempt(
      async () => void unwrapEnvelope(await authApi.sendVerificationCode(email, purpose)),
      (failure) => resolveErrorText(failure, '验证码发送失败', ACCOUNT_ERROR_TEXTS),
    )

  const resetPassword = (reset: { email: string; code: string; newPassword: string }) =>
    attemptBusily(
      async () => void unwrapEnvelope(await authApi.resetPassword(reset)),
      (failure) => resolveErrorText(failure, '密码重置失败', ACCOUNT_ERROR_TEXTS),
    )

  // ---- The runner's own record ----

  function take(record: UserInfo): UserInfo {
    const person = withAvatar(record)
    if (person.id !== runnerId.value) return person
    userInfo.value = person
    saveStoredUserInfo(JSON.stringify(person)).catch((failure: unknown) => {
      console.warn('The runner’s record is not kept on this device', failure)
    })
    return person
  }

  /** Grows as a change of the record is sent and again with its answer: what was read before that is old. */
  let changes = 0
  async function change<T>(send: () => Promise<T>): Promise<T> {
    changes += 1
    try {
      return await send()
    } finally {
      changes += 1
    }
  }

  async function refreshCurrentUser(): Promise<StoreResult<UserInfo>> {
    const id = runnerId.value
    if (id === null) return { success: false, error: '用户未登录' }
    const before = changes
    return attempt(
      async () => {
        const { data } = unwrapEnvelope(await authApi.getUser(id))
        return changes === before ? take(data) : userInfo.value!
      },
      (failure) => resolveErrorText(failure, '获取用户信息失败', RECORD_ERROR_TEXTS),
    )
  }

  /** An answer without a picture leaves the one that is shown. */
  const updateUser = (id: number, fields: Partial<UserInfo>, actingId?: number | null) =>
    attemptBusily(
      async () => {
        const { data } = unwrapEnvelope(await change(() => authApi.updateUser(id, fields, actingId)))
        return take({ ...data, avatarObject: data.avatarObject ?? userInfo.value?.avatarObject })
      },
      (failure) => resolveErrorText(failure, '更新用户信息失败', RECORD_ERROR_TEXTS),
    )

  const uploadAvatar = (id: number, image: File, actingId?: number | null) =>
    attemptBusily(
      async () => {
        const { data } = unwrapEnvelope(await change(() => authApi.uploadAvatar(id, image, actingId)))
        return take(data.avatarObject ? data : unwrapEnvelope(await authApi.getUser(id)).data)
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

  return {
    userInfo,
    currentUserInfo: computed(() => userInfo.value),
    currentUserId: computed(() => runnerId.value),
    displayName: computed(() => userInfo.value?.name || '用户名'),
    isLoggedIn,
    isAuthenticated: isLoggedIn,
    authRecoveryPending,
    authRestoring,
    loading: computed(() => actionsRunning.value > 0),
    error,
    clearError: () => void (error.value = null),
    initAuth,
    adoptSession,
    login,
    changePassword,
    logout,
    deleteAccount,
    register,
    sendVerificationCode,
    resetPassword,
    refreshCurrentUser,
    updateUser,
    uploadAvatar,
    applyEmailChange,
  }
})
