import { computed, ref, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { useDraft } from '@/talk/composer/draft'
import { useCoachTurns } from './turns'
import { useAsking, type AskingOptions } from './useAsking'
import { useQuestionExtras } from './useQuestionExtras'
import { useQueue } from './useQueue'
import { useConversationMessages } from './useConversationMessages'

const TEXTS: ErrorTexts = {
  'conversation-context-not-found': '内容不可见，可能已设为私密',
  'conversation-context-forbidden': '不在同一团队，Orv 教练无法读取',
}

interface Options extends AskingOptions {
  /** Where the composer is. Its unsent text is stored under this name. */
  composer: 'page' | 'floating' | 'beside'
  /** The message for failures that have no text of their own */
  failed?: string
}

/**
 * One conversation with the coach, for the coach page, the floating coach or the coach beside a page. If `chatId` is
 * null, the first question or picture finds or begins a conversation and sets `chatId`.
 */
export function useAiChat(
  chatId: Ref<number | null>,
  { composer, failed = '没发出去，请稍后再试', ...options }: Options,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()
  const conversation = useConversationMessages(chatId)
  const { chat, messages, isAnswering } = conversation
  const text = useDraft(() => `coach.${composer}`)

  const problem = ref('')
  async function attempt(work: () => Promise<unknown>): Promise<boolean> {
    problem.value = ''
    try {
      return (await work()) !== false
    } catch (failure) {
      problem.value = resolveErrorText(failure, failed, TEXTS)
      return false
    }
  }
  const waiting = useQueue(chatId, text, attempt)
  const extras = useQuestionExtras(chatId)
  const asking = useAsking(chatId, { ...options, text, problem, chat, isAnswering, extras, waiting, attempt })

  const retry = async () =>
    chatId.value !== null &&
    (await ensureAiConsent()) &&
    attempt(() => turns.askAgain(chatId.value!, messages.value))

  return {
    id: chatId,
    ...conversation,
    ...waiting,
    ...extras,
    ...asking,
    /** By the id of the question */
    processRecords: computed(() => turns.records),
    /** The runner can no longer see what the conversation is about. */
    isAnchorGone: computed(() => chat.value?.contextRef?.available === false),

    text,
    problem,
    retry,
    stop: () => chatId.value !== null && turns.stop(chatId.value),
  }
}

export type AiChat = ReturnType<typeof useAiChat>
