import { extractFollowUpQuestions } from '@/lib/coach/next-questions'
import { copyText } from '@/lib/host/native/clipboard'
import { toast } from '@/lib/toast'
import { isCoachAnswerReady, wordsIn, type Copyable } from '@/talk/rules'
import { textToCopy } from './copied-text'

/** Copies the words of a message in a chat or discussion, where nobody can select text with a finger. */
export async function copyMessage(message: Copyable) {
  const words = wordsIn(message)
  const isAnswer = isCoachAnswerReady((message.forward ?? message).ai)
  try {
    await copyText(isAnswer ? textToCopy(extractFollowUpQuestions(words).body) : words)
    toast.success('已复制')
  } catch {
    toast.error('复制失败')
  }
}
