import { computed, onScopeDispose, ref, shallowReactive, watch, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import type { CoachContextRef } from '@/lib/api/chat'
import { resolveErrorText, type ErrorTexts } from '@/lib/api/errors'
import { changed, useRead } from '@/lib/api/read'
import { useReturn } from '@/lib/returning'
import { findAnchoredConversation } from './anchored'
import { joinTexts, useComposerText } from './composer-text'
import { createChat, newChat } from './conversations'
import { joinMessages, storedAnswer } from './exchanges'
import { EMPTY_OUTBOX, newSend, QUEUE_LIMIT, withImages, withoutSend, type TurnOptions } from './outbox'
import { conversationKey, loadConversation } from './reading'
import { areWordsAwaited, isUserMessage, type Conversation } from './records'
import { isSameSubject } from './subject'
import { useCoachTurns } from './turns'

const TEXTS: ErrorTexts = {
  'conversation-context-not-found': '内容不可见，可能已设为私密',
  'conversation-context-forbidden': '不在同一团队，Orv 教练无法读取',
}

const LOOK_AGAIN_MS = 4000

interface Options {
  /** Whose composer it is: its text waits under this name. */
  place: 'page' | 'floating' | 'beside'
  /** What a conversation is about that begins here */
  contextRef?: () => CoachContextRef | null
  /** When nothing tells more */
  failed?: string
}

/**
 * One conversation with the coach, for whatever shows it: the page, the floating coach, a panel beside an activity. The
 * id is the caller's; null begins a conversation with the first question, and its id is written there.
 */
export function useAiChat(
  chatId: Ref<number | null>,
  { place, contextRef = () => null, failed = '没发出去，请稍后再试' }: Options,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()

  // ---- What is said ----

  const {
    data: chat,
    error,
    refetch,
    dataUpdatedAt,
  } = useRead(
    () => conversationKey(chatId.value),
    () => loadConversation(chatId.value!),
    {
      when: () => chatId.value !== null,
      every: (conversation: Conversation | undefined) =>
        conversation && !turns.isListening(conversation.id) && areWordsAwaited(conversation.messages)
          ? LOOK_AGAIN_MS
          : false,
    },
  )
  const stored = computed(() => chat.value?.messages ?? [])
  const exchanges = computed(() => turns.exchanges.get(chatId.value!) ?? [])

  /** The answer that grows; it stands apart until the service's own record of it is here. */
  const streaming = computed(() => {
    const turn = turns.turns.get(chatId.value!)
    const exchange = exchanges.value.at(-1)
    return turn && exchange && !(turn.isComplete && storedAnswer(stored.value, exchange) !== 'none')
      ? turn
      : null
  })
  const isOpen = computed(() => streaming.value !== null)
  const isAnswering = computed(() => streaming.value?.isComplete === false)
  const messages = computed(() =>
    joinMessages(stored.value, exchanges.value, isOpen.value ? exchanges.value.at(-1) : undefined),
  )

  watch(
    dataUpdatedAt,
    () => {
      if (chat.value) turns.settle(chat.value.id, chat.value.messages)
    },
    { immediate: true },
  )
  useReturn(() => {
    if (chatId.value !== null && !turns.isListening(chatId.value))
      void changed(...conversationKey(chatId.value))
  })

  // ---- What is written ----

  const text = useComposerText(place)
  const outbox = computed(() => (chatId.value === null ? EMPTY_OUTBOX : turns.outboxOf(chatId.value)))
  const problem = ref('')
  /** Where a question is on its way to the service; null stands for a conversation that is only beginning. */
  const sendingIn = shallowReactive(new Set<number | null>())
  const isSending = computed(() => sendingIn.has(chatId.value))
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
  })

  /** Out of the queue again: the text into the composer, its pictures to the others. */
  function edit(itemId: string) {
    const id = chatId.value
    const item = outbox.value.items.find((one) => one.id === itemId)
    if (id === null || !item) return
    turns.change(id, (box) => withImages(withoutSend(box, item), item.attachments))
    // A question card keeps its answers itself.
    if (!item.formAnswer) text.value = joinTexts(item.text, text.value)
  }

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
    try {
      const id = await beginning
      chatId.value ??= id
      return id
    } catch (failure) {
      problem.value = resolveErrorText(failure, failed, TEXTS)
      return null
    }
  }

  /** The composer holds the words, alone or before others. */
  const isTyped = (words: string) => text.value === words || text.value.startsWith(`${words}\n\n`)
  /** What else was typed stays. */
  function takeOut(words: string, isOwn: boolean) {
    if (isOwn ? text.value.startsWith(words) : isTyped(words))
      text.value = text.value.slice(words.length).trimStart()
  }

  /**
   * Sends what was typed, or the words given, unless the coach is speaking. True once the service has them; else `problem`
   * says why, and they stand in the composer, or in the queue of a conversation that was left meanwhile.
   */
  async function send(
    given?: string,
    options: TurnOptions = {},
    typed: string = text.value,
  ): Promise<boolean> {
    const words = given ?? typed
    const mayBeEmpty = given === undefined && outbox.value.images.length > 0
    if (isSending.value || isAnswering.value || (!words.trim() && !mayBeEmpty)) return false
    problem.value = ''
    // The runner may look at another conversation by the time it goes.
    const here = chatId.value
    sendingIn.add(here)
    try {
      const id = (await ensureAiConsent()) ? (here ?? (await ensureChat())) : null
      if (id === null) {
        if (given !== undefined && !options.formAnswer && !isTyped(given))
          text.value = joinTexts(given, text.value)
        return false
      }
      // Pictures belong to what the runner is writing.
      const item = newSend(words, given === undefined ? turns.outboxOf(id).images : [], options)
      if (item.attachments.length) turns.change(id, (box) => ({ ...box, images: [] }))
      const sent = turns.ask(id, item)
      takeOut(words, given === undefined)
      try {
        await sent
        return true
      } catch (failure) {
        problem.value = resolveErrorText(failure, failed, TEXTS)
        if (!isLeft && chatId.value === id) edit(item.id)
        return false
      }
    } finally {
      sendingIn.delete(here)
    }
  }

  // ---- What waits until the coach has finished ----

  /** False when the queue is full: then the text stays. */
  function enqueue(given?: string): boolean {
    const id = chatId.value
    const { items } = outbox.value
    const images = given === undefined ? outbox.value.images : []
    const words = given ?? text.value
    if (id === null || items.length >= QUEUE_LIMIT) return false
    if (!words.trim() && !images.length) return true
    const item = newSend(words.trim(), images)
    turns.change(id, (box) => ({
      ...box,
      images: given === undefined ? [] : box.images,
      items: [...box.items, item],
    }))
    takeOut(words, given === undefined)
    // The coach may have finished just now.
    turns.release(id)
    return true
  }

  /** Before the others, and before the coach has finished */
  async function sendNow(itemId: string): Promise<boolean> {
    const id = chatId.value
    const item = outbox.value.items.find((one) => one.id === itemId)
    if (id === null || !item || !(await ensureAiConsent())) return false
    problem.value = ''
    turns.change(id, (box) => ({ ...box, held: false }))
    try {
      await turns.ask(id, item)
      return true
    } catch (failure) {
      problem.value = resolveErrorText(failure, failed, TEXTS)
      return false
    }
  }

  function removeQueued(itemId: string) {
    const item = outbox.value.items.find((one) => one.id === itemId)
    if (chatId.value === null || !item) return
    turns.change(chatId.value, (box) => withImages(withoutSend(box, item), item.attachments))
  }

  function resumeQueue() {
    if (chatId.value === null) return
    turns.change(chatId.value, (box) => ({ ...box, held: false }))
    turns.release(chatId.value)
  }

  // ---- Other ways to a question ----

  async function retry(): Promise<boolean> {
    if (chatId.value === null) return false
    problem.value = ''
    try {
      return await turns.askAgain(chatId.value, messages.value)
    } catch (failure) {
      problem.value = resolveErrorText(failure, failed, TEXTS)
      return false
    }
  }

  let lastTaken = 0
  /**
   * A question from another screen goes at once: into the conversation that its subject has already, or into one of its
   * own. Where none could be made it stands in the composer, before whatever was typed there.
   */
  async function takeQuestion(question: string, about: CoachContextRef | null = null) {
    const taken = (lastTaken += 1)
    const words = question.trim()
    if (!words) return
    text.value = joinTexts(words, text.value)
    const subject = chat.value?.contextRef
    const isHere = about && subject && isSameSubject(about, subject)
    const id = isHere ? chatId.value : ((await findAnchoredConversation(about)) ?? (await newChat(about)))
    if (id === null || taken !== lastTaken) return
    chatId.value = id
    if (isAnswering.value) enqueue(words)
    else await send(words)
  }

  return {
    id: chatId,
    /** The stored conversation with its title, books and subject; undefined while it is read */
    chat,
    error,
    refetch,
    messages,
    streaming,
    isAnswering,
    /** By the id of the question */
    processRecords: computed(() => turns.records),
    hasUserMessage: computed(() => messages.value.some(isUserMessage)),
    /** What the conversation is about can't be seen any more. */
    isAnchorGone: computed(() => chat.value?.contextRef?.available === false),
    canRetry: computed(() => !isOpen.value && !isSending.value && messages.value.some(isUserMessage)),

    text,
    problem,
    isSending,
    ensureChat,
    send,
    retry,
    stop: () => chatId.value !== null && turns.stop(chatId.value),
    takeQuestion,

    queue: outbox,
    enqueue,
    edit,
    sendNow,
    removeQueued,
    resumeQueue,
  }
}

export type AiChat = ReturnType<typeof useAiChat>
