import type { Ref } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { findAnchoredConversation } from './anchored'
import { createChat } from './conversations'

/** Questions about a run continue the conversation that it already has. */
const begin = async (about: CoachContextRef | null) =>
  (await findAnchoredConversation(about)) ?? (await createChat(about))

/**
 * Returns the id of the conversation, which is created if there is none. Null if that fails; everything typed stays.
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
