import { shallowRef } from 'vue'
import { resolveErrorText } from '@/lib/requests/errors'
import { dataOf, RefusedError, type ApiEnvelope } from '@/lib/requests/envelope'
import { isCanceled } from '@/lib/requests/request-error'

const TEXTS = {
  'ai-consent-required': '需先同意 AI 数据处理',
  'ai-unavailable': 'AI 解释暂不可用，请稍后再试',
}

interface Explained<Answer> {
  quote: string
  /** Null until it arrives, or if the request failed */
  answer: Answer | null
  problem: string
}

/** Asks the coach about passages. A late answer still goes to `keep`, but doesn't replace what is shown by then. */
export function useExplanation<Answer>(
  send: (quote: string) => Promise<ApiEnvelope<Answer | null>>,
  failed: string,
  keep: (answer: Answer) => void = () => {},
) {
  const shown = shallowRef<Explained<Answer> | null>(null)
  const show = (quote: string, answer: Answer | null = null, problem = '') => {
    shown.value = { quote, answer, problem }
  }

  async function ask(quote: string) {
    show(quote)
    const request = shown.value
    try {
      const data = await dataOf(send(quote))
      if (!data) throw new RefusedError('')
      keep(data)
      if (shown.value === request) show(quote, data)
    } catch (failure) {
      if (shown.value === request && !isCanceled(failure))
        show(quote, null, resolveErrorText(failure, failed, TEXTS))
    }
  }

  return {
    shown,
    show,
    ask,
    close: () => {
      shown.value = null
    },
  }
}
