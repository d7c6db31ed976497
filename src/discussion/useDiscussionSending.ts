import { computed, shallowRef } from 'vue'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { asReply, type ReplyTarget } from '@/talk/sending/reply'
import type { OutgoingMessage } from '@/talk/sending/talks'
import { messagePreviewText } from '@/talk/transcript'
import type { Discussion } from './useDiscussion'

/** Sends what the runner writes, as a reply if they have chosen a message. */
export function useDiscussionSending(
  { sending, unread }: Discussion,
  nameOf: (userId: number, fallback: string) => string,
) {
  const answered = shallowRef<DiscussionMessage | null>(null)
  const answer = computed((): ReplyTarget | null => {
    const message = answered.value
    if (!message) return null
    const name = nameOf(message.author.userId, message.author.displayName || '团队成员')
    return {
      quote: { title: `回复 ${name}`, text: messagePreviewText(message), closeLabel: '取消回复' },
      fields: { replyToMessageId: message.id },
      shown: { quotedMessage: message },
    }
  })
  return {
    answered,
    quote: computed(() => answer.value?.quote ?? null),
    send(message: OutgoingMessage) {
      const to = answer.value
      answered.value = null
      unread.answered()
      return sending.send(asReply(message, to))
    },
  }
}
