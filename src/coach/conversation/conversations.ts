import { ref } from 'vue'
import { chatApi, type CoachContextRef, type NewConversationSource } from '@/lib/api/coach'
import { disableShareLink } from '@/lib/api/shares'
import { isUntitled } from '@/lib/coach/conversation-title'
import { businessCodeOf, dataOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { usePages } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { onAccountChange } from '@/lib/session'
import { EMPTY_OUTBOX } from '@/coach/composer/question-queue'
import {
  cachedConversation,
  cachedConversations,
  cacheNewConversation,
  CONVERSATIONS_KEY,
  loadConversations,
  readConversationAgain,
  removeCachedConversation,
  updateCachedConversation,
} from './reading'
import { useCoachTurns } from './turns'
import { isUserMessage, type ConversationHead } from './records'

/** The conversation that the coach page shows; a panel keeps its own. */
export const selectedChatId = ref<number | null>(null)
onAccountChange(() => {
  selectedChatId.value = null
})

/** A cached, untitled conversation without questions, sources or a subject can serve as a new one. */
const isBlank = (head: ConversationHead) =>
  isUntitled(head) &&
  !head.contextRef &&
  !head.sourceCount &&
  !head.firstUserAt &&
  !useCoachTurns().exchanges.get(head.id)?.length &&
  cachedConversation(head.id)?.messages.some(isUserMessage) === false

/** Throws if the conversation can't be created. */
export async function createChat(contextRef: CoachContextRef | null = null): Promise<number> {
  return cacheNewConversation(await dataOf(chatApi.createConversation(null, contextRef))).id
}

/**
 * A conversation for the next question: a new one or, without a subject, one that is still empty. If it can't be
 * created with its subject, it is created without. Null if none can be created.
 */
export async function newChat(contextRef: CoachContextRef | null = null): Promise<number | null> {
  const blank = contextRef ? undefined : cachedConversations()?.find(isBlank)
  if (blank) return blank.id
  try {
    return await (contextRef ? createChat(contextRef).catch(() => createChat()) : createChat())
  } catch {
    return null
  }
}

/** A new conversation in which the coach reads these books or passages; null if it couldn't be created or read */
export async function newChatWithSources(sources: NewConversationSource[]): Promise<number | null> {
  try {
    const data = await dataOf(chatApi.createConversationWithSources(sources))
    const { id } = cacheNewConversation(data)
    if (!data.sources) await readConversationAgain(id)
    return id
  } catch {
    return null
  }
}

/** All conversations, the most recently used first */
export const useConversations = () => usePages(CONVERSATIONS_KEY, loadConversations)

const isGone = async ([id]: [number | string, ...unknown[]]) => {
  try {
    unwrapEnvelope(await chatApi.getConversation(id))
    return false
  } catch (failure) {
    if (businessCodeOf(failure) === 'conversation-not-found') return true
    throw failure
  }
}

export function useConversationChanges() {
  const renaming = useWrite(chatApi.updateConversationTitle, { failed: '修改失败' })
  /** Shows the new title at once; false if the old one stays. */
  async function rename(id: number, typed: string): Promise<boolean> {
    const title = typed.trim()
    const before = cachedConversations()?.find((head) => head.id === id) ?? cachedConversation(id)
    if (!title || !before) return false
    updateCachedConversation(id, { title, titleSource: 'MANUAL' })
    if (await renaming.write(id, title)) return true
    updateCachedConversation(id, { title: before.title, titleSource: before.titleSource })
    return false
  }

  async function deleteWithLink(id: number) {
    await disableShareLink('conversation', id)
    return chatApi.deleteConversation(id)
  }
  const deleting = useWrite(deleteWithLink, { failed: '删除失败', isDone: isGone })
  async function remove(id: number): Promise<boolean> {
    if (!(await deleting.write(id))) return false
    removeCachedConversation(id)
    useCoachTurns().change(id, () => EMPTY_OUTBOX)
    if (selectedChatId.value === id)
      selectedChatId.value = cachedConversations()?.find((head) => head.id !== id)?.id ?? null
    return true
  }

  return { rename, remove }
}
