import { computed, reactive, ref, watch } from 'vue'
import { businessCodeOf, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { useWrite } from '@/lib/requests/write'
import { useCountdown } from '@/lib/countdown'
import { onAccountChange, runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'

/** The address to which the last unused code of each kind was sent; it stays when the dialog closes */
const mailedTo = reactive(new Map<string, string>())
onAccountChange(() => mailedTo.clear())

interface Proof<Answer> {
  kind: string
  address: () => string
  /** The error code, if the address can be refused without asking the service */
  faultOf?: () => string | false
  texts: ErrorTexts
  mail: () => Promise<ApiEnvelope>
  mailed: () => string
  /** Also starts the countdown if the service refuses because it has just sent a mail */
  restsWhenRefused?: true
  redeem: (code: string) => Promise<ApiEnvelope<Answer>>
  failed: string
  /** Finds out after a lost answer whether the code was redeemed; null if not */
  findDone: () => Promise<ApiEnvelope<Answer> | null>
  done: (answer: Answer) => unknown
}

/**
 * Verifies an address by a code that is mailed there. No second mail is needed after a wrong digit, a closed dialog or
 * a lost answer.
 */
export function useMailedCode<Answer>({
  kind,
  address,
  faultOf = () => false,
  texts,
  mail,
  mailed,
  restsWhenRefused,
  redeem,
  failed,
  findDone,
  done,
}: Proof<Answer>) {
  const { remaining, isCounting, start } = useCountdown(`${kind}:${runnerId.value}`)
  const code = ref('')
  const mailsSent = ref(0)

  const mailing = useWrite(
    async () => {
      const fault = faultOf()
      return fault ? { code: 400, msg: fault, data: null } : mail()
    },
    {
      failed: '验证码发送失败',
      texts,
      quiet: true,
      onFailed(failure) {
        if (businessCodeOf(failure) !== 'verification-code-cooldown') return
        // An earlier mail was sent, even if its answer was lost.
        mailedTo.set(kind, address())
        if (restsWhenRefused) start()
      },
    },
  )
  async function send() {
    if (isCounting.value || !(await mailing.write())) return
    code.value = ''
    mailedTo.set(kind, address())
    mailsSent.value += 1
    start()
    toast.success(mailed())
  }

  const redeeming = useWrite((_address: string) => redeem(code.value), {
    failed,
    texts,
    quiet: true,
    needsRecord: true,
    findSent: async ([sentFor]) => sentFor === address() && findDone(),
  })
  async function confirm() {
    mailing.problem.value = ''
    const answer = await redeeming.write(address())
    if (!answer) return
    code.value = ''
    mailedTo.delete(kind)
    done(answer.data)
  }

  watch(address, () => {
    code.value = ''
    mailing.problem.value = ''
    redeeming.problem.value = ''
  })

  const isBusy = computed(() => mailing.isSending.value || redeeming.isSending.value)
  return {
    code,
    isBusy,
    mailProblem: mailing.problem,
    codeProblem: redeeming.problem,
    secondsToResend: remaining,
    canSend: computed(() => !faultOf() && !isCounting.value && !isBusy.value),
    send,
    /** Grows with each mail */
    mailsSent,
    /** A code was sent to the current address. */
    isSent: computed(() => address() !== '' && mailedTo.get(kind) === address()),
    confirm,
    isConfirming: redeeming.isSending,
  }
}
export type MailedCode = ReturnType<typeof useMailedCode>
