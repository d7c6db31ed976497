import { computed, onScopeDispose, ref, shallowReactive, type Ref } from 'vue'
import { EMPTY_OUTBOX, newQueuedQuestion } from '@/coach/composer/question-queue'
import { useAiConsent } from '@/lib/account/consent'
import type { CoachContextRef } from '@/lib/api/coach'
import { businessCodeOf } from '@/lib/requests/envelope'
import { isLongQuestion } from '@/lib/coach/preset-questions'
import { joinTexts, withoutSentWords, withWordsFirst } from '@/talk/composer/draft'
import { findAnchoredConversation } from './anchored'
import { createChat, newChat } from './conversations'
import { needsProfile } from './profile-gate'
import { removeCachedConversation } from './reading'
import type { Conversation } from './records'
import type { Question, TurnOptions } from './request'
import { isSameSubject } from './subject'
import { useCoachTurns } from './turns'
import type { useQuestionExtras } from './useQuestionExtras'
import type { useQueue } from './useQueue'

export interface AskingOptions {
  /** The subject of a new conversation that this text begins, unless `takeQuestion` begins it */
  contextRef?: (text: string) => CoachContextRef | null
  /** Questions wait for it: it resolves when it is known which conversation opens. */
  whenOpen?: () => Promise<unknown>
  /** Called before a new question is sent, unless it comes from the queue */
  onAsk?: (text: string) => void
}

interface Around extends AskingOptions {
  text: Ref<string>
  problem: Ref<string>
  chat: Readonly<Ref<Conversation | undefined>>
  isAnswering: Readonly<Ref<boolean>>
  extras: ReturnType<typeof useQuestionExtras>
  waiting: ReturnType<typeof useQueue>
  /** Returns false if the work fails, and shows the runner why. */
  attempt: (work: () => Promise<unknown>) => Promise<boolean>
}

/** The ways to ask the coach something. A question passes `send`, unless it waits in the queue. */
export function useAsking(
  chatId: Ref<number | null>,
  {
    text,
    problem,
    chat,
    isAnswering,
    extras,
    waiting,
    attempt,
    contextRef = () => null,
    whenOpen,
    onAsk,
  }: Around,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()
  const { skill, carried, drop, withCarried } = extras

  /** The conversations in which a question is being sent; null stands for one that isn't created yet. */
  const sendingIn = shallowReactive(new Set<number | null>())
  const isSending = computed(() => sendingIn.has(chatId.value))
  let isDisposed = false
  onScopeDispose(() => {
    isDisposed = true
  })

  /**
   * Sends what was typed, or `given`, unless another question is being sent or answered. True once it was sent. If
   * sending fails, `problem` says why, and the question goes to the queue, from which `edit` takes it if the runner is
   * still in the conversation.
   */
  async function send(
    given?: string,
    options: TurnOptions = {},
    { checksProfile = false, onBegun }: { checksProfile?: boolean; onBegun?: (id: number) => void } = {},
  ): Promise<boolean> {
    const isOwn = given === undefined
    const pinned = isOwn ? skill.value : null
    const words = given ?? (text.value.trim() || !pinned ? text.value : pinned.label)
    if (whenOpen) await whenOpen()
    const isEmpty = !words.trim() && !(isOwn && waiting.queue.value.images.length)
    if (isSending.value || isAnswering.value || isEmpty) return false
    problem.value = ''
    // An answer to a question card is sent without what was added in the composer.
    const those = options.formAnswer ? [] : carried.value
    const alongside = those.length ? withCarried(options) : options
    // The runner may open another conversation before the question is sent.
    const here = chatId.value
    /** Keeps a question that can't be sent; one that was typed is still in the composer. */
    function keep() {
      if (!isOwn && !options.formAnswer) text.value = withWordsFirst(words, text.value)
      return false
    }
    sendingIn.add(here)
    try {
      if (!(await ensureAiConsent())) return keep()
      if (checksProfile && !options.formAnswer && (await lacksProfile(words))) {
        postponed = [given, options]
        asksForProfile.value = true
        return false
      }
      const id = here ?? (await ensureChat(words))
      if (id === null) return keep()

      // The uploaded pictures belong to what the runner is typing, not to a `given` question.
      const attachments = isOwn ? turns.outboxOf(id).images : []
      const item = questionOf(id, {
        ...(pinned && { skill: pinned.id }),
        ...alongside,
        text: words,
        attachments,
      })
      if (attachments.length) turns.change(id, (box) => ({ ...box, images: [] }))
      const asked = askIn(id, item)
      text.value = withoutSentWords(words, text.value, isOwn)
      onBegun?.(id)
      const isSent = await attempt(() => asked)
      if (isSent) {
        skill.value = null
        drop(...those)
      }
      if (!isSent && !isDisposed && chatId.value === id) waiting.edit(item.id)
      return isSent
    } finally {
      sendingIn.delete(here)
    }
  }

  // ---- The profile: some answers depend on it ----

  const asksForProfile = ref(false)
  let goesWithoutProfile = false
  let postponed: Parameters<typeof ask> = []
  const lacksProfile = async (words: string) => !goesWithoutProfile && (await needsProfile(words))
  /** The runner has completed the profile, or goes on without it. They aren't asked again. */
  function goOn() {
    goesWithoutProfile = true
    return ask(...postponed)
  }

  // ---- The conversation ----

  let beginning: Promise<number> | null = null
  /** A question about an activity continues the conversation that was begun about it, if one is found. */
  const begin = async (about: CoachContextRef | null) =>
    (await findAnchoredConversation(about)) ?? (await createChat(about))
  /** Returns the id of the open conversation. If there is none, it finds or creates one; null if that fails. */
  async function ensureChat(words = text.value): Promise<number | null> {
    if (chatId.value !== null) return chatId.value
    beginning ??= begin(contextRef(words)).finally(() => {
      beginning = null
    })
    let id: number | null = null
    await attempt(async () => {
      id = await beginning
    })
    chatId.value ??= id
    return id
  }

  /** If the conversation was deleted elsewhere, the question begins a new one. */
  async function askIn(id: number, item: Question) {
    onAsk?.(item.text)
    try {
      await turns.ask(id, item)
    } catch (failure) {
      if (businessCodeOf(failure) !== 'conversation-not-found') throw failure
      const next = await createChat(contextRef(item.text))
      turns.change(id, () => EMPTY_OUTBOX)
      removeCachedConversation(id)
      if (chatId.value === id) chatId.value = next
      // Its pictures belonged to the deleted conversation.
      await turns.ask(next, { ...item, attachments: [] })
    }
  }

  /** An answer to a question card has a fixed id, so that it counts once if it is sent from two tabs. */
  const questionOf = (id: number, item: Omit<Question, 'id'>): Question =>
    item.formAnswer
      ? { ...item, id: `q_${item.formAnswer.cardId}` }
      : newQueuedQuestion<Question>(turns.outboxOf(id), item)

  // ---- Questions from the conversation itself ----

  function enqueue(given?: string, options: TurnOptions = {}) {
    const those = carried.value
    const isIn = waiting.enqueue(given, withCarried(options))
    if (isIn) drop(...those)
    return isIn
  }
  const sendOrQueue = async (words: string, options?: TurnOptions) =>
    isAnswering.value ? enqueue(words, options) : send(words, options)

  /** A text that is being sent, and what the runner has sent after it */
  interface Typed {
    words: string
    next: string[]
    /** Its conversation; null as long as the text may still be in the composer */
    id: number | null
  }
  const typed = new Set<Typed>()
  function sendNext({ words, next }: Typed) {
    const { value } = text
    const rest = value.startsWith(words) ? value.slice(words.length) : value
    if (!rest.trim()) return
    next.push(rest.trim())
    text.value = value.slice(0, value.length - rest.length)
  }

  /** Sends `question` or, without one, what was typed. The runner may be asked for their training profile first. */
  async function ask(question?: string, options?: TurnOptions): Promise<void> {
    if (question !== undefined) return void (await send(question, options, { checksProfile: true }))
    const earlier = [...typed].find(({ id }) => id === null || id === chatId.value)
    if (earlier) return sendNext(earlier)
    const own: Typed = { words: text.value, next: [], id: null }
    typed.add(own)
    const onBegun = (id: number) => void (own.id = id)
    const isSent = await send(undefined, options, { checksProfile: true, onBegun }).finally(() =>
      typed.delete(own),
    )
    // The runner may have opened another conversation, to which these words don't belong.
    const isStillHere = own.id === chatId.value
    for (const words of own.next)
      if (!isSent || !isStillHere || !enqueue(words, options)) text.value = joinTexts(text.value, words)
  }

  // ---- Questions from elsewhere in the app ----

  let lastTaken = 0
  /**
   * Sends the question in a conversation about its subject if one is found, otherwise in an empty one. If none can be
   * created, the question goes into the composer, before what was typed there.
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
    if (id !== null) {
      chatId.value = id
      // `send` itself keeps a question that fails, whichever conversation is open by then.
      if (!isSending.value && !isAnswering.value) return void (await send(words, options))
      if (isAnswering.value && enqueue(words, options)) return
    }
    text.value = withWordsFirst(words, text.value)
  }

  return { isSending, send, ensureChat, enqueue, sendOrQueue, ask, asksForProfile, goOn, takeQuestion }
}
