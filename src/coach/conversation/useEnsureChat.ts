import type { Ref } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { findAnchoredConversation } from './anchored'
import { createChat } from './conversations'

/** A question about an activity continues the conversation that was begun about it, if one is found. */
const begin = async (about: CoachContextRef | null) =>
  (await findAnchoredConversation(about)) ?? (await createChat(about))

/**
 * The returned function returns the id of the current conversation. If there is none, it finds or creates one; null if
 * that fails.
 */
export function useEnsureChat(
  chatId: Ref<number | null>,
  contextRef: () => CoachContextRef | null,
  attempt: (work: () => Promise<unknown>) => Promise<boolean>,
) {
  let beginning: Promise<number> | null = null
  return async (): Promise<number | null> => {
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
}
