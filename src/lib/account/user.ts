import { createGlobalState } from '@vueuse/core'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { SESSION_CHANGED, useAttempts, type StoreResult } from './attempts'
import { LOGIN_ERROR_TEXTS, RECORD_ERROR_TEXTS } from './error-texts'
import { useOwnRecord, withAvatar } from './own-record'
import { registrationActions, trySignIn } from './registration'
import { authApi, type SessionGrant, type UserInfo } from '../api/account'
import { syncUserTimeZone } from './clock'
import { forgetRunner } from '../runner-storage'
import { readBrowserSessionRecord } from '../requests/browser-session'
import { resolveErrorText } from '../requests/errors'
import { AuthExpiredError, businessCodeOf, dataOf, unwrapEnvelope } from '../requests/http'
import { refetchAll } from '../requests/read'
import { isCanceled } from '../requests/request-error'
import {
  clearStoredSession,
  completePendingLogout,
  getStoredAuthToken,
  preparePendingLogout,
  readStoredSession,
  restorePendingLogout,
  saveStoredSession,
  usesBearerSession,
} from '../requests/stored-session'
import {
  beginSessionTransition,
  getSessionEpoch,
  markSignedIn,
  onAccountChange,
  runnerId,
  signOutAndForget,
} from '../session'
import { setSessionRecovery } from '../requests/session-expiry'
import { isUnanswered } from '../requests/unanswered'
import { dropEvents } from '../telemetry'

export { throwIfFailed, type StoreResult } from './attempts'
export type { UserInfo } from '../api/account'

const LOGOUT_UNFINISHED = '退出尚未完成，请联网后重试'

/** The signed-in user, and the actions that begin, change or end a session */
export const useUserStore = createGlobalState(() => {
  const userInfo = shallowRef<UserInfo | null>(null)
  const attempts = useAttempts()
  const { error, attemptBusily } = attempts
  const record = useOwnRecord(userInfo, attempts)
  const { refreshCurrentUser } = record
  /** Restoring the session, or signing out at the service, has failed and is to be tried again. */
  const authRecoveryPending = ref(false)
  const authRestoring = ref(false)
  /** How many sign-ins, sign-outs and changes of the password are running. No session is restored meanwhile. */
  let transitionsRunning = 0
  /** The password is being changed: this session ends, and a new one follows. */
  let isReplacing = false

  const isLoggedIn = computed(() => runnerId.value !== null)

  watch(userInfo, syncUserTimeZone, { flush: 'sync' })
  onAccountChange(() => {
    userInfo.value = null
    error.value = null
    authRecoveryPending.value = false
  })
  setSessionRecovery({
    isSettling: () => transitionsRunning > 0 || authRestoring.value,
    isReplacing: () => isReplacing,
    restore: initAuth,
  })

  async function settle<T>(transition: () => Promise<T>): Promise<T> {
    transitionsRunning += 1
    try {
      return await transition()
    } finally {
      transitionsRunning -= 1
    }
  }

  // ---- Signing in ----

  /** Finishes a sign-out that the service never confirmed, then restores the session if there is one. */
  async function initAuth() {
    if (transitionsRunning || authRestoring.value || isLoggedIn.value) return
    const epoch = getSessionEpoch()
    authRestoring.value = true
    authRecoveryPending.value = false
    try {
      const pendingLogout = await restorePendingLogout()
      if (pendingLogout !== null) await finishLogout(pendingLogout)
      // Also after a sign-out: a later sign-in may have succeeded although its answer was lost.
      await restoreSession()
    } catch {
      // If the session has expired, another epoch has begun, and there is nothing to try again.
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
    // If this session differs from the one in the record that the tabs share, the record is outdated, unless a tab has
    // just written it.
    const isNewer = readBrowserSessionRecord()?.revision === known
    if (code !== 200 || !(await adoptSession(data, epoch, false, isNewer))) return
    void refreshCurrentUser()
    void renewSession()
  }

  async function renewSession() {
    const epoch = getSessionEpoch()
    try {
      await adoptSession(await dataOf(authApi.refresh()), epoch)
    } catch {
      // The current session is valid for some time yet.
    }
  }

  /**
   * Takes over a session that the service has granted, and returns whether it did. A change of password begins a
   * transition, which aborts the requests of the old session. Throws if the phone can't store the session, or if the
   * browser's other tabs have another one or are signing out; `isFreshSignIn` overrides them instead.
   */
  async function adoptSession(
    { token, sessionId, userInfo: granted }: SessionGrant,
    forEpoch = getSessionEpoch(),
    beginsTransition = false,
    isFreshSignIn = false,
  ): Promise<boolean> {
    if (forEpoch !== getSessionEpoch()) return false
    const ownToken = token || getStoredAuthToken()
    if (usesBearerSession() ? !ownToken : !sessionId) return false
    const epoch = beginsTransition ? beginSessionTransition() : forEpoch
    const person = withAvatar(granted)
    await saveStoredSession(
      { token: ownToken, sessionId, userInfo: JSON.stringify(person) },
      epoch,
      isFreshSignIn,
    )
    if (epoch !== getSessionEpoch()) return false
    markSignedIn(person.id)
    userInfo.value = person
    authRecoveryPending.value = false
    return true
  }

  async function login(credentials: { name: string; password: string }): Promise<StoreResult> {
    authRecoveryPending.value = false
    const epoch = beginSessionTransition()
    const signIn = async () => {
      const data = await dataOf(authApi.loginByName(credentials))
      if (!(await adoptSession(data, epoch, false, true))) throw new Error('登录失败')
      void refreshCurrentUser()
    }
    return settle(() =>
      attemptBusily(signIn, (failure) => resolveErrorText(failure, '登录失败', LOGIN_ERROR_TEXTS)),
    )
  }

  /** Ends all of the runner's sessions; this device continues with the new one in the answer. */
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
        // Reads that were running were aborted with the old session.
        void refetchAll()
        return answer
      } finally {
        isReplacing = false
      }
    })

  // ---- Signing out ----

  /** Signs out on this device at once, and at the service when it can be reached. Until then the sign-out is stored. */
  async function logout(): Promise<StoreResult> {
    const epoch = beginSessionTransition()
    return settle(async () => {
      try {
        const marker = await preparePendingLogout(epoch)
        if (marker === null) return { success: false, error: SESSION_CHANGED }
        signOutAndForget()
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
      // If the session has expired or was replaced, there is nothing left to end.
      const isOver = failure instanceof AuthExpiredError || isCanceled(failure)
      if (!isOver || getSessionEpoch() !== epoch) throw failure
    }
  }

  /** Also succeeds if the account is already gone. After a lost answer, an expired session means that it is gone. */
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
        // Signs out the browser's other tabs, too.
        const pendingLogout = await preparePendingLogout().catch(() => null)
        signOutAndForget()
        forgetRunner(id)
        dropEvents()
        if (pendingLogout !== null) await completePendingLogout(pendingLogout)
        await clearStoredSession()
      },
      (failure) =>
        resolveErrorText(failure, '删除账号失败', {
          ...RECORD_ERROR_TEXTS,
          402: '无权删除该账号',
          unauthorized: '仅允许删除当前登录账号',
        }),
    )

  return reactive({
    userInfo,
    currentUserInfo: computed(() => userInfo.value),
    currentUserId: computed(() => runnerId.value),
    displayName: computed(() => userInfo.value?.name || '用户名'),
    isLoggedIn,
    isAuthenticated: isLoggedIn,
    authRecoveryPending,
    authRestoring,
    loading: attempts.isBusy,
    error,
    clearError: () => void (error.value = null),
    initAuth,
    adoptSession,
    login,
    changePassword,
    logout,
    deleteAccount,
    ...registrationActions(attempts),
    ...record,
  })
})
