import { computed, reactive, ref, watch } from 'vue'
import { businessCodeOf } from '@/lib/api/envelope'
import type { ErrorTexts } from '@/lib/api/errors'
import type { ApiEnvelope } from '@/lib/api/records'
import { useWrite } from '@/lib/api/write'
import { useCountdown } from '@/lib/countdown'
import { onAccountChange, runnerId } from '@/lib/session'

/** Where the last code of each kind went. It still holds when the runner comes back from the mailbox. */
const mailedTo = reactive(new Map<string, string>())
onAccountChange(() => mailedTo.clear())

/** A code that is mailed to an address and typed in here. Neither a wrong digit nor a closed dialog costs another mail. */
export function useMailedCode(
  kind: string,
  address: () => string,
  send: () => Promise<ApiEnvelope>,
  texts: ErrorTexts,
) {
  const { remaining, isCounting, start } = useCountdown(`${kind}:${runnerId.value}`)
  const code = ref('')
  const { write, isSending, problem } = useWrite(send, {
    failed: '验证码发送失败',
    texts,
    quiet: true,
    onFailed: (failure) => businessCodeOf(failure) === 'verification-code-cooldown' && start(),
  })
  watch(address, () => {
    code.value = ''
    problem.value = ''
  })

  return {
    code,
    isSending,
    problem,
    isCounting,
    secondsToResend: remaining,
    /** The address as it stands has a code. */
    isSent: computed(() => address() !== '' && mailedTo.get(kind) === address()),
    /** Answers whether it is on its way. */
    async sendCode() {
      const to = address()
      if (isCounting.value || !(await write())) return false
      code.value = ''
      mailedTo.set(kind, to)
      start()
      return true
    },
    /** The code has done its work. */
    end() {
      code.value = ''
      mailedTo.delete(kind)
    },
  }
}
export type MailedCode = ReturnType<typeof useMailedCode>
