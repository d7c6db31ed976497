import { computed, watch, type Ref } from 'vue'
import { useAiConsent } from '@/lib/account/consent'
import { joinTexts, withoutSentWords } from '@/talk/composer/draft'
import {
  EMPTY_OUTBOX,
  newQueuedQuestion,
  QUEUE_LIMIT,
  returnToComposer,
  withImages,
  withoutQuestion,
} from '@/coach/composer/question-queue'
import type { Question, TurnOptions } from './request'
import { useCoachTurns } from './turns'

/** The questions that wait to be sent, and what the runner can do with them */
export function useQueue(
  chatId: Ref<number | null>,
  text: Ref<string>,
  /** Returns false if the work fails, and shows the runner why. */
  attempt: (work: () => Promise<unknown>) => Promise<boolean>,
) {
  const turns = useCoachTurns()
  const { ensureAiConsent } = useAiConsent()
  const queue = computed(() => (chatId.value === null ? EMPTY_OUTBOX : turns.outboxOf(chatId.value)))
  /** Removes a question from the composer once it turns out to have arrived, or once another tab has sent it. */
  watch([chatId, () => queue.value.returned] as const, ([id, returned], [idBefore, before]) => {
    if (id !== idBefore) return
    for (const item of before)
      if (returned.every((one) => one.id !== item.id))
        text.value = withoutSentWords(item.text, text.value, false)
  })

  const find = (itemId: string) => queue.value.items.find(({ id }) => id === itemId)

  /** False when the queue is full or there is no conversation: then the text stays. */
  function enqueue(given?: string, options: TurnOptions = {}): boolean {
    const id = chatId.value
    const { items, images } = queue.value
    const words = given ?? text.value
    if (id === null || items.length >= QUEUE_LIMIT) return false
    // The uploaded pictures belong to what the runner is typing, not to a `given` question.
    const isOwn = given === undefined
    if (!words.trim() && !(isOwn && images.length)) return true
    const item = newQueuedQuestion<Question>(queue.value, {
      ...options,
      text: words.trim(),
      attachments: isOwn ? images : [],
    })
    turns.change(id, (box) => ({
      ...box,
      images: isOwn ? [] : box.images,
      items: [...box.items, item],
    }))
    text.value = withoutSentWords(words, text.value, isOwn)
    // The coach may have finished just now.
    turns.release(id)
    return true
  }

  /** Removes a question from the queue; its pictures return to the composer. */
  function removeQueued(itemId: string) {
    const item = find(itemId)
    if (chatId.value === null || !item) return
    turns.change(chatId.value, (box) => withImages(withoutQuestion(box, item), item.attachments))
  }

  /** Moves a question from the queue back into the composer. */
  function edit(itemId: string) {
    const item = find(itemId)
    if (chatId.value === null || !item) return
    // A question card keeps its answers itself.
    if (item.formAnswer) return removeQueued(itemId)
    turns.change(chatId.value, (box) => returnToComposer(box, item))
    text.value = joinTexts(item.text, text.value)
  }

  /** Sends a question before the others, and interrupts the coach if he is answering. */
  async function sendNow(itemId: string): Promise<boolean> {
    const id = chatId.value
    const item = find(itemId)
    if (id === null || !item || !(await ensureAiConsent())) return false
    turns.change(id, (box) => ({ ...box, held: false }))
    return attempt(() => turns.ask(id, item))
  }

  function resumeQueue() {
    if (chatId.value === null) return
    turns.change(chatId.value, (box) => ({ ...box, held: false }))
    turns.release(chatId.value)
  }

  return { queue, enqueue, edit, sendNow, removeQueued, resumeQueue }
}
