import { authApi, type Registration } from '../api/account'
import { businessCodeOf, unwrapEnvelope } from '../requests/envelope'
import { resolveErrorText } from '../requests/errors'
import { isUnanswered } from '../requests/unanswered'
import type { Attempts } from './attempts'
import { ACCOUNT_ERROR_TEXTS } from './error-texts'

/**
 * Signs in, to see whether a registration or a change of password took effect although its answer was lost. Null if
 * signing in fails.
 */
export async function trySignIn(name: string, password: string) {
  const answer = await authApi.loginByName({ name, password }).catch(() => null)
  return answer?.code === 200 ? answer : null
}

/** What somebody can do before signing in: register, and reset a password */
export function registrationActions({ attempt, attemptBusily }: Attempts) {
  /** The name of an account that may exist, because the answer to its registration was lost */
  let lostName: string | null = null
  const register = (registration: Registration) =>
    attemptBusily(
      async () => {
        const { name, password } = registration
        try {
          unwrapEnvelope(await authApi.createUser(registration))
        } catch (failure) {
          if (isUnanswered(failure)) lostName = name
          // If the password works, the attempt without an answer has created the account.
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

  return { register, sendVerificationCode, resetPassword }
}
