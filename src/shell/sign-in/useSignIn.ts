import { computed, nextTick, reactive, ref, watch, type Ref } from 'vue'
import { rememberPendingRegistration } from '@/home/first-steps/memory'
import { markLegalConsentPending } from '@/lib/account/consent'
import { useCountdown } from '@/lib/countdown'
import { useUnsavedWork } from '@/lib/form'
import { toast } from '@/lib/toast'
import { useUserStore } from '@/lib/account/user'
import type { LandingCopy } from '../landing/texts'
import { findMistake, type SignInForm } from './rules'

export type SignInMode = 'login' | 'register' | 'forgot'

const emptyForm = (): SignInForm => ({
  name: '',
  password: '',
  nickname: '',
  email: '',
  gender: '',
  verificationCode: '',
  newPassword: '',
})

const withoutEmpty = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== ''))

/** Signing in, registering and resetting a password */
export function useSignIn(mode: Ref<SignInMode>, text: Ref<LandingCopy['card']>) {
  const user = useUserStore()
  const form = reactive(emptyForm())
  const agreed = ref(false)
  const avatar = ref<File | null>(null)
  const notice = ref('')
  const mistake = ref('')
  const isSendingCode = ref(false)
  const countdown = useCountdown('email-code:PASSWORD_RESET')

  /** The fields that are saved on the device: no passwords or codes */
  const savedFields = () => {
    const { name, nickname, email, gender } = form
    return { name, nickname, email, gender }
  }
  const unsaved = useUnsavedWork({
    name: 'sign-in',
    keepsDraft: true,
    hasMore: () => avatar.value !== null,
    read: () => (Object.values(savedFields()).some(Boolean) ? { mode: mode.value, ...savedFields() } : null),
    restore(typed) {
      const { mode: shown, ...before } = typed!
      mode.value = shown
      // Changing the mode empties the form, so it is filled after that. What was typed meanwhile takes precedence.
      void nextTick(() => Object.assign(form, { ...before, ...withoutEmpty(savedFields()) }))
    },
  })
  watch(
    () => user.isLoggedIn,
    (isLoggedIn) => isLoggedIn && unsaved.end(),
    { flush: 'sync' },
  )

  function clearMessages() {
    user.error = null
    mistake.value = ''
    notice.value = ''
  }

  watch(mode, () => {
    clearMessages()
    Object.assign(form, emptyForm())
    avatar.value = null
  })
  watch(agreed, (isTicked) => {
    if (isTicked && mistake.value === text.value.error.needAgreement) mistake.value = ''
  })

  /** Waits before the card returns to signing in, so that the message can be read. */
  function backToLogin(message: string) {
    notice.value = message
    setTimeout(() => {
      mode.value = 'login'
    }, 2000)
  }

  /** Returns the mistake that keeps the form from being sent. */
  async function submit() {
    if (user.loading) return null
    clearMessages()
    const found = findMistake(mode.value, form, agreed.value)
    if (found) {
      mistake.value = text.value.error[found]
      return found
    }
    if (mode.value !== 'forgot') markLegalConsentPending()
    if (mode.value === 'login') await user.login({ name: form.name.trim(), password: form.password })
    else if (mode.value === 'forgot') await resetPassword()
    else await register()
    return null
  }

  async function resetPassword() {
    const { email, verificationCode: code, newPassword } = form
    const { success } = await user.resetPassword({ email: email.trim(), code, newPassword })
    if (success) backToLogin(text.value.notice.resetDone)
  }

  async function register() {
    // Copied now: the form is emptied if the visitor changes the mode meanwhile, and gone after the sign-in.
    const { registerDone, registerDoneAvatarFailed } = text.value.notice
    const picture = avatar.value
    const credentials = { name: form.name.trim(), password: form.password }
    const registered = await user.register({
      ...credentials,
      nickname: form.nickname.trim(),
      email: form.email.trim(),
      gender: form.gender,
      avatarUrl: '',
      verificationCode: form.verificationCode,
    })
    if (!registered.success) return
    rememberPendingRegistration(credentials.name)
    const { success } = await user.login(credentials)
    if (!success) return backToLogin(registerDone)
    const id = user.currentUserId
    if (!picture || !id) return
    const uploaded = await user.uploadAvatar(id, picture, id)
    if (!uploaded.success) toast.warning(registerDoneAvatarFailed)
  }

  const canSendCode = computed(
    () => form.email.trim().includes('@') && !countdown.isCounting.value && !isSendingCode.value,
  )
  /** Returns whether the code was sent. */
  async function sendCode() {
    if (!canSendCode.value) return false
    isSendingCode.value = true
    clearMessages()
    const { success } = await user.sendVerificationCode(form.email.trim(), 'PASSWORD_RESET')
    isSendingCode.value = false
    if (!success) return false
    notice.value = text.value.notice.codeSent
    countdown.start()
    return true
  }

  return {
    form,
    agreed,
    avatar,
    notice,
    mistake,
    clearMessages,
    error: computed(() => user.error || mistake.value),
    /** Stays true after the sign-in, until the page no longer shows the form. */
    isBusy: computed(() => user.loading || user.isLoggedIn),
    submit,
    canSendCode,
    sendCode,
    secondsToResend: countdown.remaining,
  }
}
