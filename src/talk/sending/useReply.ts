import { computed, watch, type Ref } from 'vue'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isInconclusive } from '@/lib/requests/unanswered'
import { replying, type QuotedRef, type MessageDraft } from './message-draft'
import type { OutgoingMessage } from './outgoing'

/** The message to which the next one replies, as the composer shows it */
export interface Quote {
  title: string
  text: string
  closeLabel: string
}

interface Options<M> {
  /** Looks among the conversation's loaded messages. */
  find: (quoted: QuotedRef) => M | undefined
  key: readonly unknown[]
  read: (quoted: QuotedRef) => Promise<ApiEnvelope<M>>
  /** Gets no message while it is being read. `shown` is for the row of the unsent reply. */
  describe: (quoted: QuotedRef, message?: M) => { quote: Quote; shown: OutgoingMessage['shown'] }
}

/** Finds the message to which the draft replies. If it was withdrawn, the draft goes on without it. */
export function useReply<M extends { deleted?: boolean; deletedAt?: string | null }>(
  draft: Ref<MessageDraft>,
  { find, key, read, describe }: Options<M>,
) {
  const quoted = computed(() => draft.value.replyTo)
  const here = computed(() => (quoted.value ? find(quoted.value) : undefined))
  const { data, error } = useRead(
    () => [...key, 'quoted', quoted.value],
    () => read(quoted.value!),
    { when: () => quoted.value !== null && !here.value },
  )
  const message = computed(() => here.value ?? data.value)
  watch(
    () => {
      if (!quoted.value) return false
      if (!message.value) return error.value !== null && !isInconclusive(error.value)
      return Boolean(message.value.deleted ?? message.value.deletedAt)
    },
    (isWithdrawn) => {
      if (isWithdrawn) draft.value = replying(draft.value, null)
    },
    { immediate: true },
  )
  const description = computed(() => quoted.value && describe(quoted.value, message.value))

  return {
    quote: computed(() => description.value?.quote ?? null),
    /** Makes any message the reply that was begun; the draft then replies to nothing. */
    asReply(outgoing: OutgoingMessage): OutgoingMessage {
      const { replyTo } = draft.value
      if (!replyTo || replyTo.followsUp) return outgoing
      const { shown } = description.value!
      draft.value = replying(draft.value, null)
      return {
        ...outgoing,
        fields: {
          ...outgoing.fields,
          [replyTo.team ? 'teamDiscussionMessageId' : 'replyToMessageId']: replyTo.id,
        },
        shown: { ...outgoing.shown, ...shown },
        draft: { ...outgoing.draft, replyTo },
      }
    },
  }
}
