import { computed, watch, type Ref } from 'vue'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isInconclusive } from '@/lib/requests/unanswered'
import type { MessageDraft, QuotedRef } from './message-draft'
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

/** Finds a message to which the draft refers. If it was withdrawn, the draft goes on without it. */
function useQuoted<M extends { deleted?: boolean; deletedAt?: string | null }>(
  draft: Ref<MessageDraft>,
  field: 'replyTo' | 'followUp',
  { find, key, read, describe }: Options<M>,
) {
  const quoted = computed(() => draft.value[field])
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
      if (isWithdrawn) draft.value = { ...draft.value, [field]: null }
    },
    { immediate: true },
  )
  return computed(() => quoted.value && describe(quoted.value, message.value))
}

/** The message to which the draft replies, and the answer of the coach about which it asks more */
export function useReply<M extends { deleted?: boolean; deletedAt?: string | null }>(
  draft: Ref<MessageDraft>,
  options: Options<M>,
) {
  const reply = useQuoted(draft, 'replyTo', options)
  const followUp = useQuoted(draft, 'followUp', options)

  return {
    quote: computed(() => reply.value?.quote ?? null),
    /** The beginning of the coach's answer; empty until it is known */
    followedAnswer: computed(() => followUp.value?.quote.text ?? ''),
    /** Makes any message the reply that was begun; the draft then replies to nothing. */
    asReply(outgoing: OutgoingMessage): OutgoingMessage {
      const { replyTo } = draft.value
      if (!replyTo) return outgoing
      const { shown } = reply.value!
      draft.value = { ...draft.value, replyTo: null }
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
