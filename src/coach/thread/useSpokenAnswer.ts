import { ref, watch } from 'vue'
import { extractFollowUpQuestions } from '@/lib/coach/next-questions'
import type { AiChat } from '../conversation/useAiChat'
import { textToCopy } from '../messages/actions/copied-text'

const MARKS = /^\s*(#+|>|[-*]|\|)\s*|\*\*|`|\||\[资料：[^\]]*\]/gm

/** For whoever listens to the screen: that the coach is at work, then his whole answer, once. */
export function useSpokenAnswer({ id, isAnswering, streaming }: AiChat) {
  const spoken = ref('')
  watch([isAnswering, id], ([isAtWork, now], [wasAtWork, before]) => {
    if (isAtWork) spoken.value = 'Orv 正在回答'
    else if (now !== before || !wasAtWork) spoken.value = ''
    else {
      const { body } = extractFollowUpQuestions(streaming.value?.content ?? '')
      spoken.value = textToCopy(body).replaceAll(MARKS, '') || 'Orv 回答了'
    }
  })
  return spoken
}
