import { computed, ref } from 'vue'
import { chatApi, type CoachContextRef, type NewConversationSource } from '@/lib/api/chat'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { changed, usePages } from '@/lib/api/read'
import { shareApi } from '@/lib/api/shares'
import { useWrite } from '@/lib/api/write'
import { useReturn } from '@/lib/returning'
import { onAccountChange } from '@/lib/session'
import { EMPTY_OUTBOX } from './outbox'
import {
  CONVERSATIONS,
  dropConversation,
  heldConversation,
  heldConversations,
  holdNew,
  loadConversations,
  revise,
} from './reading'
import { useCoachTurns } from './turns'
import { isUntitled, isUserMessage, shareUrlFor, type ConversationHead } from './records'

/** The conversation that the coach page shows; a panel keeps its own. */
export const selectedChatId = ref<number | null>(null)
onAccountChange(() => {
  selectedChatId.value = null
})

/** Without questions, books or a subject it is as good as a new one. */
const isBlank = (head: ConversationHead) =>
  isUntitled(head) &&
  !head.contextRef &&
  !head.sourceCount &&
  !head.firstUserAt &&
  !useCoachTurns().exchanges.get(head.id)?.length &&
  heldConversation(head.id)?.messages.some(isUserMessage) === false

/** Fails where the service refuses. */
export async function createChat(contextRef: CoachContextRef | null = null): Promise<number> {
  return holdNew(unwrapEnvelope(await chatApi.createConversation(null, contextRef)).data).id
}

/**
 * A conversation for the next question, perhaps about something: an untouched one will do, and where the service takes
 * no subject, one without. Null when none could be made.
 */
export async function newChat(contextRef: CoachContextRef | null = null): Promise<number | null> {
  const blank = contextRef ? undefined : heldConversations()?.find(isBlank)
  if (blank) return blank.id
  try {
    return await (contextRef ? createChat(contextRef).catch(() => createChat()) : createChat())
  } catch {
    return null
  }
}

export async function newChatWithSources(sources: NewConversationSource[]): Promise<number> {
  return holdNew(unwrapEnvelope(await chatApi.createConversationWithSources(sources)).data).id
}

/** All of them, the last spoken in first */
export function useConversations() {
  useReturn(() => changed(...CONVERSATIONS))
  return usePages(CONVERSATIONS, loadConversations)
}

/** What can be done with each */
export function useConversationChanges() {
  const renaming = useWrite(chatApi.updateConversationTitle, { failed: '修改失败' })
  /** Shown at once; false when it stays as it was. */
  async function rename(id: number, typed: string): Promise<boolean> {
    const title = typed.trim()
    const before = heldConversations()?.find((head) => head.id === id) ?? heldConversation(id)
    if (!title || !before) return false
    revise(id, { title, titleSource: 'MANUAL' })
    if (await renaming.write(id, title)) return true
    revise(id, { title: before.title, titleSource: before.titleSource })
    return false
  }

  const deleting = useWrite(chatApi.deleteConversation, { failed: '删除失败' })
  async function remove(id: number): Promise<boolean> {
    if (!(await deleting.write(id))) return false
    dropConversation(id)
    useCoachTurns().change(id, () => EMPTY_OUTBOX)
    if (selectedChatId.value === id)
      selectedChatId.value = heldConversations()?.find((head) => head.id !== id)?.id ?? null
    return true
  }

  return { rename, remove }
}

/** The public link of a conversation */
export function useShareLink(conversation: () => ConversationHead | null | undefined) {
  const share = (id: number) => shareApi.createOrRefresh('conversation', id)
  const sharing = useWrite(share, { failed: '分享失败' })
  const refreshing = useWrite(share, { failed: '刷新失败' })
  const closing = useWrite((id: number) => shareApi.disable('conversation', id), { failed: '关闭失败' })

  async function take(id: number, answer: ReturnType<typeof sharing.write>): Promise<string | null> {
    const shareToken = (await answer)?.data?.shareToken
    if (!shareToken) return null
    const shareUrl = shareUrlFor(shareToken)
    revise(id, { shareToken, shareUrl, shareEnabled: true, sharedAt: new Date().toISOString() })
    return shareUrl
  }

  return {
    isBusy: computed(() => [sharing, refreshing, closing].some(({ isSending }) => isSending.value)),
    /** The link that there is, or a new one; null when none could be made. */
    async link(): Promise<string | null> {
      const { id, shareEnabled, shareUrl } = conversation() ?? {}
      if (shareEnabled && shareUrl) return shareUrl
      return id === undefined ? null : take(id, sharing.write(id))
    },
    /** The same link shows what was said since, too. */
    async refreshLink(): Promise<string | null> {
      const id = conversation()?.id
      return id === undefined ? null : take(id, refreshing.write(id))
    },
    async closeLink(): Promise<boolean> {
      const id = conversation()?.id
      if (id === undefined || !(await closing.write(id))) return false
      revise(id, { shareEnabled: false, shareUrl: null })
      return true
    },
  }
}
