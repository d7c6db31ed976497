import { ref, watch } from 'vue'
import { extractFollowUpQuestions } from '@/lib/coach/next-questions'
import type { AiChat } from '../conversation/useAiChat'
import { textToCopy } from '../messages/actions/copied-text'

const MARKS = /^\s*(#+|>|[-*])\s+|\*\*|`|\||\[资料：[^\]]*\]/gm

/** What screen readers announce: that the coach is answering, and at the end his answer */
export function useScreenReaderAnswer({ id, isAnswering, streaming, messages }: AiChat) {
  const spoken = ref('')
  /** The number of messages when the answer began */
  let before = 0

  function answerNow(): string {
    const last = messages.value.slice(before).at(-1)
    const content = streaming.value?.content ?? (last?.role === 'assistant' ? last.content : null)
    if (content === null) return ''
    const words = textToCopy(extractFollowUpQuestions(content).body).replaceAll(MARKS, '')
    return words || (last?.stopped ? '' : 'Orv 回答了')
  }
  watch([isAnswering, id], ([isAtWork, now], [wasAtWork, other]) => {
    if (isAtWork) before = messages.value.length
    const hasEnded = wasAtWork && now === other
    spoken.value = isAtWork ? 'Orv 正在回答' : hasEnded ? answerNow() : ''
  })
  return spoken
}
