import { computed, ref, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { CoachContextRef } from '@/lib/api/coach'
import { isPresetQuestion } from '@/lib/coach/preset-questions'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { isTyped, joinTexts, useDraft } from '@/talk/composer/draft'
import { findAnchoredConversation } from './anchored'
import { newChat } from './conversations'
import type { TurnOptions } from './request'
import { isSameSubject } from './subject'
import { useCoachTurns } from './turns'
import { useBeginning } from './useBeginning'
import { useCarried } from './useCarried'
import { useQueue } from './useQueue'
import { useSaid } from './useSaid'
import { useSend } from './useSend'

const TEXTS: ErrorTexts = {
  'conversation-context-not-found': '内容不可见，可能已设为私密',
  'conversation-context-forbidden': '不在同一团队，Orv 教练无法读取',
}

interface Options {
  /** Whose composer it is: its text waits under this name. */
  place: 'page' | 'floating' | 'beside'
  /** What a conversation is about that begins here */
  contextRef?: () => CoachContextRef | null
  /** When nothing tells more */
  failed?: string
  /** Hears each question before it is sent. */
  onAsk?: (text: string) => void
}

/**
 * One conversation with the coach, for whatever shows it: the page, the floating coach, a panel beside an activity. The
 * id is the caller's; null begins a conversation with the first question, and its id is written there.
 */
export function useAiChat(
  chatId: Ref<number | null>,
  { place, contextRef = () => null, failed = '没发出去，请稍后再试', onAsk }: Options,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()
  const said = useSaid(chatId)
  const { chat, messages, isAnswering } = said
  const text = useDraft(() => `coach.${place}`)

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
  const along = useCarried(chatId)
  const { skill, carried, carry, drop, withCarried } = along
  function enqueue(given?: string, options: TurnOptions = {}) {
    const those = carried.value
    const isIn = waiting.enqueue(given, withCarried(options))
    if (isIn) drop(...those)
    return isIn
  }

  const ensureChat = useBeginning(chatId, contextRef, attempt)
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
   * A question from another screen goes at once: into the conversation that its subject has already, or into one of its
   * own. Where none could be made it stands in the composer, before whatever was typed there.
   */
  async function takeQuestion(
    question: string,
    about: CoachContextRef | null = null,
    options: TurnOptions = {},
  ) {
    const taken = (lastTaken += 1)
    const words = question.trim()
    if (!words) return
    // What is written for the coach alone shows only if it can't go.
    if (!isPresetQuestion(words)) text.value = joinTexts(words, text.value)
    const subject = chat.value?.contextRef
    const isHere = about && subject && isSameSubject(about, subject)
    const id = isHere ? chatId.value : ((await findAnchoredConversation(about)) ?? (await newChat(about)))
    if (taken !== lastTaken) return
    if (id === null) {
      text.value = isTyped(words, text.value) ? text.value : joinTexts(words, text.value)
      return
    }
    chatId.value = id
    await sendOrQueue(words, options)
  }

  /** Here, as soon as he has finished */
  const sendOrQueue = async (words: string, options?: TurnOptions) =>
    isAnswering.value ? enqueue(words, options) : send(words, options)

  return {
    id: chatId,
    ...said,
    ...waiting,
    enqueue,
    /** By the id of the question */
    processRecords: computed(() => turns.records),
    /** What the conversation is about can't be seen any more. */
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
