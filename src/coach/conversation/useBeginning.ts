import type { Ref } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { findAnchoredConversation } from './anchored'
import { createChat } from './conversations'

/** What is asked about a run goes on where it was asked about before. */
const begin = async (about: CoachContextRef | null) =>
  (await findAnchoredConversation(about)) ?? (await createChat(about))

/** A conversation to ask in. Null when it could not be begun; everything typed stays where it is. */
export function useBeginning(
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
