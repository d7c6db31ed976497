import { computed, watch, type Ref } from 'vue'
import { invalidate } from '@/lib/requests/read'
import { useReturnToPage } from '@/lib/returning'
import { useMessageLog } from '@/talk/log/useMessageLog'
import { joinMessages, storedAnswerState } from './exchanges'
import { conversationKey, loadConversation, loadMessages } from './reading'
import { isReplyTextAwaited, type Conversation } from './records'
import { useCoachTurns } from './turns'

const LOOK_AGAIN_MS = 4000

/** The messages of a conversation: the stored ones, and those that only this page knows */
export function useConversationMessages(chatId: Ref<number | null>) {
  const turns = useCoachTurns()
  const log = useMessageLog({
    key: () => (chatId.value === null ? null : conversationKey(chatId.value)),
    load: () => loadConversation(chatId.value!),
    loadAt: (place) => loadMessages(chatId.value!, place),
    every: (conversation: Conversation | undefined) =>
      conversation && !turns.isListening(conversation.id) && isReplyTextAwaited(conversation.messages)
        ? LOOK_AGAIN_MS
        : false,
  })
  const { data: chat, error, refetch, dataUpdatedAt } = log
  watch(
    dataUpdatedAt,
    () => {
      if (chat.value) turns.settle(chat.value.id, chat.value.messages)
    },
    { immediate: true },
  )
  useReturnToPage(() => {
    if (chatId.value !== null && !turns.isListening(chatId.value))
      void invalidate(...conversationKey(chatId.value))
  })

  const stored = computed(() => chat.value?.messages ?? [])
  const exchanges = computed(() => turns.exchanges.get(chatId.value!) ?? [])
  /** The answer that is being streamed. It is shown separately until it has ended and is stored. */
  const streaming = computed(() => {
    const turn = turns.turns.get(chatId.value!)
    const exchange = exchanges.value.at(-1)
    return turn && exchange && !(turn.isComplete && storedAnswerState(stored.value, exchange) !== 'none')
      ? turn
      : null
  })

  // A separate `computed`, so that `messages` stays the same while the answer is streamed.
  const isOpen = computed(() => streaming.value !== null)

  return {
    /** The stored conversation with its title, sources and subject; undefined until it is read */
    chat,
    error,
    refetch,
    /** Always ends with the latest message, unlike `log.messages` */
    messages: computed(() =>
      joinMessages(stored.value, exchanges.value, isOpen.value ? exchanges.value.at(-1) : undefined),
    ),
    /** The part of the conversation that the runner reads, which may be far from the end */
    log,
    streaming,
    isAnswering: computed(() => streaming.value?.isComplete === false),
  }
}
