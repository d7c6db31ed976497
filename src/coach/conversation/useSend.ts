import { computed, onScopeDispose, shallowReactive, type Ref } from 'vue'
import { EMPTY_OUTBOX, newQueuedQuestion } from '@/coach/composer/question-queue'
import { useAiConsent } from '@/lib/account/consent'
import type { CoachContextRef } from '@/lib/api/coach'
import { businessCodeOf } from '@/lib/requests/envelope'
import { withoutSentWords, withWordsFirst } from '@/talk/composer/draft'
import { createChat } from './conversations'
import { removeCachedConversation } from './reading'
import type { Question, TurnOptions } from './request'
import { useCoachTurns } from './turns'
import type { useQuestionExtras } from './useQuestionExtras'
import type { useQueue } from './useQueue'

interface Composer {
  text: Ref<string>
  problem: Ref<string>
  isAnswering: Readonly<Ref<boolean>>
  along: ReturnType<typeof useQuestionExtras>
  waiting: ReturnType<typeof useQueue>
  /** Returns false if the work fails, and shows the runner why. */
  attempt: (work: () => Promise<unknown>) => Promise<boolean>
  ensureChat: () => Promise<number | null>
  contextRef: () => CoachContextRef | null
  onAsk?: (text: string) => void
}

export function useSend(
  chatId: Ref<number | null>,
  { text, problem, isAnswering, along, waiting, attempt, ensureChat, contextRef, onAsk }: Composer,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()
  const { skill, carried, drop, withCarried } = along
  const { queue, edit } = waiting

  /** The conversations in which a question is being sent; null stands for one that isn't created yet. */
  const sendingIn = shallowReactive(new Set<number | null>())
  const isSending = computed(() => sendingIn.has(chatId.value))
  let isDisposed = false
  onScopeDispose(() => {
    isDisposed = true
  })

  /** If the conversation was deleted elsewhere, the question begins a new one. */
  async function ask(id: number, item: Question) {
    onAsk?.(item.text)
    try {
      await turns.ask(id, item)
    } catch (failure) {
      if (businessCodeOf(failure) !== 'conversation-not-found') throw failure
      const next = await createChat(contextRef())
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

  /**
   * Sends what was typed, or `given`, unless another question is being sent or answered. True once it was sent. If
   * sending fails, `problem` says why, and the question goes to the queue, from which `edit` takes it if the runner is
   * still in the conversation.
   */
  async function send(
    given?: string,
    options: TurnOptions = {},
    typed: string = text.value,
  ): Promise<boolean> {
    const isOwn = given === undefined
    const pinned = isOwn ? skill.value : null
    // An answer to a question card is sent without what was added in the composer.
    const those = options.formAnswer ? [] : carried.value
    const words = given ?? (typed.trim() || !pinned ? typed : pinned.label)
    const isEmpty = !words.trim() && !(isOwn && queue.value.images.length)
    if (isSending.value || isAnswering.value || isEmpty) return false
    problem.value = ''
    // The runner may open another conversation before the question is sent.
    const here = chatId.value
    sendingIn.add(here)
    try {
      const id = (await ensureAiConsent()) ? (here ?? (await ensureChat())) : null
      if (id === null) {
        if (!isOwn && !options.formAnswer) text.value = withWordsFirst(words, text.value)
        return false
      }
      // The uploaded pictures belong to what the runner is typing, not to a `given` question.
      const attachments = isOwn ? turns.outboxOf(id).images : []
      const item = questionOf(id, {
        ...(pinned && { skill: pinned.id }),
        ...(those.length ? withCarried(options) : options),
        text: words,
        attachments,
      })
      if (attachments.length) turns.change(id, (box) => ({ ...box, images: [] }))
      const asked = ask(id, item)
      text.value = withoutSentWords(words, text.value, isOwn)
      const isSent = await attempt(() => asked)
      if (isSent) {
        skill.value = null
        drop(...those)
      }
      if (!isSent && !isDisposed && chatId.value === id) edit(item.id)
      return isSent
    } finally {
      sendingIn.delete(here)
    }
  }

  return { send, isSending }
}
