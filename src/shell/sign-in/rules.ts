/*
 * Finds what keeps a sign-in form from being sent, for `submit` in `useSignIn`, which looks up the
 * text by the returned key. The order of the checks decides which of several mistakes is shown.
 */
import { isAcceptablePassword } from '@/lib/account/password'
import type { SignInMode } from './useSignIn'

export interface SignInForm {
  name: string
  password: string
  nickname: string
  email: string
  gender: string
  verificationCode: string
  newPassword: string
}

/** The key of the text about the first thing that is missing or wrong; null if the form may be sent */
export function findMistake(mode: SignInMode, form: SignInForm, agreed: boolean) {
  const email = form.email.trim()
  if (mode === 'forgot') {
    if (!email.includes('@')) return 'badEmail'
    if (form.verificationCode.length !== 6) return 'needCode'
    return isAcceptablePassword(form.newPassword) ? null : 'passwordLength'
  }
  // Trimmed for this test alone: the password is sent as typed, spaces included.
  if (!form.name.trim() || !form.password.trim()) {
    return mode === 'login' ? 'needAccountAndPassword' : 'needNameAndPassword'
  }
  if (mode === 'register') {
    if (!isAcceptablePassword(form.password)) return 'passwordLength'
    if (form.name.length > 128) return 'nameLength'
    if (!form.nickname.trim()) return 'needNickname'
    if (!email) return 'needEmail'
    if (!email.includes('@')) return 'badEmail'
    if (!form.gender) return 'needGender'
  }
  // Resetting a password has returned before this, so it needs no agreement.
  return agreed ? null : 'needAgreement'
}
