import type { Ref } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { findAnchoredConversation } from './anchored'
import { createChat } from './conversations'

/** Questions about an activity continue the conversation that it already has. */
const begin = async (about: CoachContextRef | null) =>
  (await findAnchoredConversation(about)) ?? (await createChat(about))

/**
 * The returned function finds or creates the conversation if there is none yet, and returns its id; null if that fails.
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
