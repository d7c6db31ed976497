import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { AiSkill, CoachContextRef } from '@/lib/api/chat'
import { businessCodeOf } from '@/lib/requests/envelope'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { isTyped, joinTexts, takeOut, useDraft } from '@/talk/composer/draft'
import { EMPTY_OUTBOX, newSend } from '@/talk/composer/outbox'
import { findAnchoredConversation } from './anchored'
import { createChat, newChat } from './conversations'
import { dropConversation } from './reading'
import type { Question, TurnOptions } from './request'
import { isSameSubject } from './subject'
import { useCoachTurns } from './turns'
import { useCarried } from './useCarried'
import { useQueue } from './useQueue'
import { useSaid } from './useSaid'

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
  const { queue, edit } = waiting

  /** Words that had arrived after all, or that another tab has sent meanwhile, don't wait in this composer. */
  watch([chatId, () => queue.value.returned] as const, ([id, returned], [idBefore, before]) => {
    if (id !== idBefore) return
    for (const item of before)
      if (returned.every((one) => one.id !== item.id)) text.value = takeOut(item.text, text.value, false)
  })

  // ---- What goes with the next question ----

  /** What the coach is asked to do: with the words, or by itself */
  const skill = shallowRef<AiSkill | null>(null)
  watch(chatId, (_now, before) => {
    if (before !== null) skill.value = null
  })

  const { carried, carry, drop } = useCarried(chatId)
  const withCarried = (options: TurnOptions): TurnOptions =>
    Object.assign({}, ...carried.value.map((one) => one.options), options)
  function enqueue(given?: string, options: TurnOptions = {}) {
    const along = carried.value
    const isIn = waiting.enqueue(given, withCarried(options))
    if (isIn) drop(...along)
    return isIn
  }

  // ---- A conversation to ask in ----

  /** What is asked about a run goes on where it was asked about before. */
  const begin = async (about: CoachContextRef | null) =>
    (await findAnchoredConversation(about)) ?? (await createChat(about))
  let beginning: Promise<number> | null = null
  /** Null when it could not be begun; everything typed stays where it is. */
  async function ensureChat(): Promise<number | null> {
    if (chatId.value !== null) return chatId.value
    beginning ??= begin(contextRef()).finally(() => {
      beginning = null
    })
    let id: number | null = null
    await attempt(async () => {
      id = await beginning
    })
    chatId.value ??= id
    return id
  }

  // ---- Asking ----

  /** Where a question is on its way to the service; null stands for a conversation that is only beginning. */
  const sendingIn = shallowReactive(new Set<number | null>())
  const isSending = computed(() => sendingIn.has(chatId.value))
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
  })

  /** Where the conversation was deleted on another device, the question begins a new one. */
  async function ask(id: number, item: Question) {
    onAsk?.(item.text)
    try {
      await turns.ask(id, item)
    } catch (failure) {
      if (businessCodeOf(failure) !== 'conversation-not-found') throw failure
      const next = await createChat(contextRef())
      turns.change(id, () => EMPTY_OUTBOX)
      dropConversation(id)
      if (chatId.value === id) chatId.value = next
      // Its pictures are gone with it.
      await turns.ask(next, { ...item, attachments: [] })
    }
  }

  /** The same card, answered in two tabs, is one answer. */
  const questionOf = (id: number, item: Omit<Question, 'id'>): Question =>
    item.formAnswer
      ? { ...item, id: `q_${item.formAnswer.cardId}` }
      : newSend<Question>(turns.outboxOf(id), item)

  /**
   * Sends what was typed, or the words given, unless the coach is speaking. True once the service has them; else `problem`
   * says why, and they stand in the composer, or in the queue of a conversation that was left meanwhile.
   */
  async function send(
    given?: string,
    options: TurnOptions = {},
    typed: string = text.value,
  ): Promise<boolean> {
    const isOwn = given === undefined
    const pinned = isOwn ? skill.value : null
    // The answer to a question card is about that.
    const along = options.formAnswer ? [] : carried.value
    const words = given ?? (typed.trim() || !pinned ? typed : pinned.label)
    const isEmpty = !words.trim() && !(isOwn && queue.value.images.length)
    if (isSending.value || isAnswering.value || isEmpty) return false
    problem.value = ''
    // The runner may look at another conversation by the time it goes.
    const here = chatId.value
    sendingIn.add(here)
    try {
      const id = (await ensureAiConsent()) ? (here ?? (await ensureChat())) : null
      if (id === null) {
        if (!isOwn && !options.formAnswer && !isTyped(words, text.value))
          text.value = joinTexts(words, text.value)
        return false
      }
      // Pictures belong to what the runner is writing.
      const attachments = isOwn ? turns.outboxOf(id).images : []
      const item = questionOf(id, {
        ...(pinned && { skill: pinned.id }),
        ...(along.length ? withCarried(options) : options),
        text: words,
        attachments,
      })
      if (attachments.length) turns.change(id, (box) => ({ ...box, images: [] }))
      const asked = ask(id, item)
      text.value = takeOut(words, text.value, isOwn)
      const isSent = await attempt(() => asked)
      if (isSent) {
        skill.value = null
        drop(...along)
      }
      if (!isSent && !isLeft && chatId.value === id) edit(item.id)
      return isSent
    } finally {
      sendingIn.delete(here)
    }
  }

  const retry = async () =>
    chatId.value !== null && attempt(() => turns.askAgain(chatId.value!, messages.value))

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
    if (!options.label) text.value = joinTexts(words, text.value)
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
