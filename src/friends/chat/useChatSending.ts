import { computed, shallowRef, watch } from 'vue'
import type { DirectMessage } from '@/lib/api/talk'
import { directMessagePreview } from '@/talk/message-texts'
import { asReply, type ReplyTarget } from '@/talk/sending/reply'
import type { OutgoingMessage } from '@/talk/sending/talks'
import { useMessageSending } from '@/talk/sending/useMessageSending'
import { directMessageOutbox, pendingQuote, type TeamQuote } from '../open'

export const previewOf = (message: DirectMessage) => directMessagePreview({ ...message, mine: false })

/** Sends messages, also as replies to an earlier message or to what was said in a team's discussion. */
export function useChatSending(userId: number, messages: () => readonly DirectMessage[]) {
  const sending = useMessageSending(directMessageOutbox, () => userId, messages)

  const answered = shallowRef<DirectMessage | null>(null)
  const teamQuote = shallowRef<TeamQuote | null>(null)
  watch(
    pendingQuote,
    (quote) => {
      if (quote?.userId !== userId) return
      teamQuote.value = quote
      pendingQuote.value = null
    },
    { immediate: true },
  )

  const answer = computed((): ReplyTarget | null => {
    if (answered.value) {
      const { id, senderId, kind } = answered.value
      const preview = previewOf(answered.value)
      return {
        quote: { title: '回复：', text: preview, closeLabel: '取消回复' },
        fields: { replyToMessageId: id },
        shown: { replyTo: { id, senderId, kind, preview, deleted: false } },
      }
    }
    if (!teamQuote.value) return null
    const { teamDiscussionMessageId: id, teamName, authorName, preview } = teamQuote.value
    const title = `私下回${teamName ? `「${teamName}」` : ''}讨论区里的：`
    return {
      quote: { title, text: preview, closeLabel: '不带这句了' },
      fields: { teamDiscussionMessageId: id },
      shown: {
        replyTo: { id, source: 'TEAM_DISCUSSION', teamName, authorName, preview, deleted: false },
      },
    }
  })
  function dropQuote() {
    if (answered.value) answered.value = null
    else teamQuote.value = null
  }

  return {
    sending,
    answered,
    quote: computed(() => answer.value?.quote ?? null),
    dropQuote,
    send(message: OutgoingMessage) {
      const to = answer.value
      if (to) dropQuote()
      return sending.send(asReply(message, to))
    },
  }
}
