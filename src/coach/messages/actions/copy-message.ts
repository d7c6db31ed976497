import { extractFollowUpQuestions } from '@/lib/coach/next-questions'
import { copyText } from '@/lib/host/native/clipboard'
import { toast } from '@/lib/toast'
import { isCoachAnswerReady, type Copyable } from '@/talk/rules'
import { textToCopy } from './copied-text'

/** Copies a message of a chat or discussion: the coach's answer, or what its author wrote. */
export async function copyMessage({ body, ai }: Copyable) {
  try {
    await copyText(
      isCoachAnswerReady(ai) ? textToCopy(extractFollowUpQuestions(ai!.answer!).body) : (body ?? ''),
    )
    toast.success('已复制')
  } catch {
    toast.error('复制失败')
  }
}
