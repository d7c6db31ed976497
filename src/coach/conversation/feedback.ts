/*
 * Overlays the ratings read from the service with changes that are still being stored. Saving and
 * clearing both start their write first and hand its promise to `show`, which keeps the change in
 * `unsaved` until the write has ended. `feedbackByMessageId` recomputes from both sources, so
 * dropping an entry from `unsaved` reveals the stored state again.
 */
import { computed, shallowReactive } from 'vue'
import { chatApi, type MessageFeedback, type NewMessageFeedback } from '@/lib/api/coach'
import { dataOf } from '@/lib/requests/envelope'
import { invalidate, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { harnessTraceId } from '@/lib/coach/stream'

/**
 * Reading and invalidating share this key; if they differed, a stored change wouldn't be read
 * again.
 */
const keyOf = (chatId: number | null) => ['coach', 'feedback', chatId] as const

/**
 * The runner's ratings of the replies in a conversation. A change is shown at once, and undone if it can't be stored.
 */
export function useMessageFeedback(chatId: () => number | null) {
  const { data, error } = useRead(
    () => keyOf(chatId()),
    () => chatApi.getConversationFeedback(chatId()!),
    { when: () => chatId() !== null },
  )
  const saving = useWrite(chatApi.upsertMessageFeedback, { failed: '反馈保存失败', parallel: true })
  const clearing = useWrite(chatApi.deleteMessageFeedback, {
    failed: '反馈清除失败',
    parallel: true,
    // Reads the ratings again to tell whether the withdrawal took effect; an empty list counts as
    // done.
    isDone: async ([id, messageId]) => {
      const remaining = await dataOf(chatApi.getConversationFeedback(id))
      return remaining.every((one) => one.messageId !== messageId)
    },
  })

  /** Changes that aren't stored yet, by message id; null if the rating was withdrawn */
  const unsaved = shallowReactive(new Map<string, MessageFeedback | null>())

  async function show(
    id: number,
    messageId: string,
    feedback: MessageFeedback | null,
    stored: Promise<unknown>,
  ) {
    unsaved.set(messageId, feedback)
    // The new state is fetched before the entry is dropped, or the old rating would reappear in
    // between. After a failed write there is nothing to fetch, and dropping the entry undoes the
    // change.
    if (await stored) await invalidate(...keyOf(id))
    // A newer rating stays until its own request has ended.
    if (unsaved.get(messageId) === feedback) unsaved.delete(messageId)
  }

  return {
    error,
    feedbackByMessageId: computed((): Record<string, MessageFeedback> => {
      // Later entries win in the map: with `m1` and `m2` stored and `m2` unsaved as null, just
      // `m1` remains.
      const stored = (data.value ?? []).map((feedback) => [feedback.messageId, feedback] as const)
      return Object.fromEntries(
        [...new Map([...stored, ...unsaved])].flatMap(([id, one]) => (one ? [[id, one]] : [])),
      )
    }),
    isSaving: (messageId: string) => unsaved.has(messageId),
    saveFeedback(
      messageId: string,
      rating: MessageFeedback['rating'],
      comment: string | null = null,
      more: object = {},
    ) {
      // Taken once, so the write and the later invalidation concern the same conversation even if
      // the runner switches meanwhile.
      const id = chatId()
      if (id === null) return
      const feedback: NewMessageFeedback = {
        rating,
        comment: comment || null,
        traceId: harnessTraceId(),
        metadata: { source: 'ai-chat', ...more },
      }
      const stored = saving.write(id, messageId, feedback)
      return show(id, messageId, { ...feedback, conversationId: id, messageId }, stored)
    },
    clearFeedback(messageId: string) {
      const id = chatId()
      return id === null ? undefined : show(id, messageId, null, clearing.write(id, messageId))
    },
  }
}
