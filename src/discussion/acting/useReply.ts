import { computed, shallowRef } from 'vue'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import type { Said } from '@/talk/sending/talks'
import { messagePreviewText } from '@/talk/transcript'

/** The message that the next one answers */
export function useReply(nameOf: (userId: number, fallback: string) => string) {
  const quoted = shallowRef<DiscussionMessage | null>(null)
  const quote = computed(() => {
    const message = quoted.value
    return (
      message && {
        title: `回复 ${nameOf(message.author.userId, message.author.displayName || '团队成员')}`,
        text: messagePreviewText(message),
        closeLabel: '取消回复',
      }
    )
  })
  /** What is said, as an answer to it; after that nothing is quoted any more. */
  function answering(said: Said): Said {
    const answered = quoted.value
    quoted.value = null
    if (!answered) return said
    return {
      ...said,
      fields: { ...said.fields, replyToMessageId: answered.id },
      shown: { ...said.shown, quotedMessage: answered },
    }
  }
  return { quoted, quote, answering }
}
