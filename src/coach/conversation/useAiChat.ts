import { computed, ref, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { CoachContextRef } from '@/lib/api/coach'
import { isLongQuestion } from '@/lib/coach/preset-questions'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { joinTexts, useDraft, withWordsFirst } from '@/talk/composer/draft'
import { findAnchoredConversation } from './anchored'
import { newChat } from './conversations'
import type { TurnOptions } from './request'
import { isSameSubject } from './subject'
import { useCoachTurns } from './turns'
import { useEnsureChat } from './useEnsureChat'
import { useQuestionExtras } from './useQuestionExtras'
import { useQueue } from './useQueue'
import { useConversationMessages } from './useConversationMessages'
import { useSend } from './useSend'

const TEXTS: ErrorTexts = {
  'conversation-context-not-found': '内容不可见，可能已设为私密',
  'conversation-context-forbidden': '不在同一团队，Orv 教练无法读取',
}

interface Options {
  /** Where the composer is. Its unsent text is stored under this name. */
  composer: 'page' | 'floating' | 'beside'
  /** The subject of a new conversation, unless `takeQuestion` begins it */
  contextRef?: () => CoachContextRef | null
  /** The message for failures that have no text of their own */
  failed?: string
  /** Called before a new question is sent, unless it comes from the queue */
  onAsk?: (text: string) => void
}

/**
 * One conversation with the coach, for the coach page, the floating coach or the coach beside a page. If `chatId` is
 * null, the first question or picture finds or begins a conversation and sets `chatId`.
 */
export function useAiChat(
  chatId: Ref<number | null>,
  { composer, contextRef = () => null, failed = '没发出去，请稍后再试', onAsk }: Options,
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
  const along = useQuestionExtras(chatId)
  const { skill, carried, carry, drop, withCarried } = along
  function enqueue(given?: string, options: TurnOptions = {}) {
    const those = carried.value
    const isIn = waiting.enqueue(given, withCarried(options))
    if (isIn) drop(...those)
    return isIn
  }

  const ensureChat = useEnsureChat(chatId, contextRef, attempt)
  const { send, isSending } = useSend(chatId, {
    text,
    problem,
    isAnswering,
    along,
    waiting,
    attempt,
    ensureChat,
    contextRef,
    onAsk,
  })

  const retry = async () =>
    chatId.value !== null &&
    (await ensureAiConsent()) &&
    attempt(() => turns.askAgain(chatId.value!, messages.value))

  let lastTaken = 0
  /**
   * Sends a question from elsewhere in the app: in a conversation about its subject if one is found, otherwise in an
   * empty one. If none can be created, the question goes into the composer, before what was typed there.
   */
  async function takeQuestion(
    question: string,
    about: CoachContextRef | null = null,
    options: TurnOptions = {},
  ) {
    const taken = (lastTaken += 1)
    const words = question.trim()
    if (!words) return
    // The long text of a preset question appears in the composer only if it can't be sent.
    if (!isLongQuestion(words)) text.value = joinTexts(words, text.value)
    const subject = chat.value?.contextRef
    const isHere = about && subject && isSameSubject(about, subject)
    const id = isHere ? chatId.value : ((await findAnchoredConversation(about)) ?? (await newChat(about)))
    if (taken !== lastTaken) return
    if (id === null) {
      text.value = withWordsFirst(words, text.value)
      return
    }
    chatId.value = id
    const isTaken = await sendOrQueue(words, options)
    // Another question is being sent, or the queue is full.
    if (!isTaken && (isSending.value || isAnswering.value)) text.value = withWordsFirst(words, text.value)
  }

  const sendOrQueue = async (words: string, options?: TurnOptions) =>
    isAnswering.value ? enqueue(words, options) : send(words, options)

  return {
    id: chatId,
    ...conversation,
    ...waiting,
    enqueue,
    /** By the id of the question */
    processRecords: computed(() => turns.records),
    /** The runner can no longer see what the conversation is about. */
    isAnchorGone: computed(() => chat.value?.contextRef?.available === false),

    text,
    skill,
    carried,
    carry,
    drop,
    problem,
    isSending,
    ensureChat,
    send,
    retry,
    stop: () => chatId.value !== null && turns.stop(chatId.value),
    takeQuestion,
    sendOrQueue,
  }
}

export type AiChat = ReturnType<typeof useAiChat>
