import { chatApi, type ChatMessage, type ConversationRecord, type ConversationSource } from '@/lib/api/coach'
import { answerWith, dataOf } from '@/lib/requests/envelope'
import {
  cacheAnswer,
  cachedEntries,
  invalidate,
  queryClient,
  readOnce,
  removeCached,
  updateCachedEntries,
} from '@/lib/requests/read'
import { wait } from '@/lib/requests/transport'
import { onAccountChange, runnerId } from '@/lib/session'
import { withNewMessages, withOlderMessages, type LoadedMessages } from '@/talk/log/loaded-messages'
import type { MessageAnchor } from '@/talk/log/useMessageLog'
import {
  firstUserAt,
  normalizeConversation,
  normalizeConversationSources,
  normalizeServerMessage,
  type Conversation,
  type ConversationHead,
} from './records'

/** Conversations as the service has stored them, cached for all views */

export const CONVERSATIONS_KEY = ['coach', 'conversations'] as const
export const conversationKey = (id: number | null) => ['coach', 'conversation', id] as const

const keyOf = (key: readonly unknown[]) => [runnerId.value, ...key]
export const cachedConversations = () => cachedEntries<ConversationHead>(...CONVERSATIONS_KEY)
export const cachedConversation = (id: number) =>
  queryClient.getQueryData<Conversation>(keyOf(conversationKey(id)))

const headOf = ({
  messages: _messages,
  hasOlder: _hasOlder,
  sources: _sources,
  ...head
}: Conversation): ConversationHead => head

export async function loadConversations(before: number | null, limit: number) {
  const records = await dataOf(chatApi.listConversations({ limit, before: before ?? undefined }))
  const known = new Map(cachedConversations()?.map((head) => [head.id, head]))
  return answerWith(
    records.map(normalizeConversation).map((conversation): ConversationHead => {
      const { firstUserAt } = conversation
      // The list doesn't tell when the first question was asked.
      return {
        ...headOf(conversation),
        firstUserAt: firstUserAt ?? known.get(conversation.id)?.firstUserAt ?? null,
      }
    }),
  )
}

/** The ETag of each conversation when it was last read, so that an unchanged one isn't sent again */
const tags = new Map<number, string | null>()
onAccountChange(() => tags.clear())

/** For a conversation that came without its sources. If they can't be loaded, the cached ones stay. */
const loadSources = async (id: number) =>
  dataOf(chatApi.listConversationSources(id)).catch(() => cachedConversation(id)?.sources ?? [])

const PAUSE_MS = 600

export async function loadConversation(id: number) {
  const isHeld = cachedConversation(id) !== undefined
  const read = () => chatApi.getConversationIfChanged(id, isHeld ? tags.get(id) : null)
  // If no cached conversation can be shown, there is a second attempt.
  const found = await (isHeld ? read() : read().catch(() => wait(PAUSE_MS).then(read)))
  if (!found) return answerWith(cachedConversation(id)!)
  const record = await dataOf(found)
  const sources = record.sources ?? (await loadSources(id))
  const conversation = withOlderMessages(cachedConversation(id), {
    ...normalizeConversation({ ...record, sources }),
    id,
  })
  tags.set(id, found.tag)
  reviseList((list) => list.map((head) => (head.id === id ? headOf(conversation) : head)))
  return answerWith(conversation)
}

export async function loadMessages(id: number, place: MessageAnchor) {
  const { messages, hasMoreBefore, hasMoreAfter } = await dataOf(chatApi.getMessages(id, place))
  return answerWith<LoadedMessages<ChatMessage>>({
    messages: messages.map(normalizeServerMessage),
    hasOlder: hasMoreBefore,
    hasNewer: hasMoreAfter,
  })
}

/** Reads a conversation only if it isn't cached. */
export const readConversation = async (id: number) =>
  cachedConversation(id) ?? (await readOnce(conversationKey(id), () => loadConversation(id)))

export async function readConversationAgain(id: number) {
  await invalidate(...conversationKey(id))
  return readOnce(conversationKey(id), () => loadConversation(id))
}

// ---- Updating the cache without reading again ----

/** Adds a turn that was received completely, and removes the messages of an earlier attempt, whose ids are `former`. */
export async function cacheTurn(id: number, turn: readonly ChatMessage[], former: readonly string[]) {
  const cached = cachedConversation(id)
  if (!cached) return readConversationAgain(id)
  const before = cached.messages.filter((message) => !former.includes(message.id ?? ''))
  const messages = withNewMessages(before, turn)
  await cacheAnswer({ ...cached, messages }, ...conversationKey(id))
  updateCachedConversation(id, { firstUserAt: cached.firstUserAt ?? firstUserAt({ ...cached, messages }) })
  return { ...cached, messages }
}

/**
 * The sources after one change: a changed source keeps its position, a new one goes last. Without `one`, the source
 * with `changedId` is removed.
 */
function withSource(
  sources: readonly ConversationSource[],
  one: ConversationSource | undefined,
  changedId: number | undefined,
) {
  if (one && sources.some(({ id }) => id === changedId))
    return sources.map((source) => (source.id === changedId ? one : source))
  return [...sources.filter(({ id }) => id !== changedId && id !== one?.id), ...(one ? [one] : [])]
}

/** Caches the sources after a change. `answered`: all of them, or the changed one; null if `sourceId` was removed. */
export async function cacheSources(id: number, answered: unknown, sourceId?: number) {
  const cached = cachedConversation(id)
  if (!cached) return
  const [one] = normalizeConversationSources([answered])
  const sources = Array.isArray(answered)
    ? normalizeConversationSources(answered)
    : withSource(cached.sources, one, sourceId)
  await cacheAnswer({ ...cached, sources }, ...conversationKey(id))
  updateCachedConversation(id, { sourceCount: sources.length })
}

/** After a source was removed, the service answers with the remaining ones, or with the removed one. */
export const cacheSourceRemoval = (id: number, answered: unknown, sourceId: number) =>
  cacheSources(id, Array.isArray(answered) ? answered : null, sourceId)

const reviseList = (
  revise: (list: readonly ConversationHead[], page: number) => readonly ConversationHead[],
) => updateCachedEntries(CONVERSATIONS_KEY, revise)

/** Changes the cached conversation and its entry in the list, so that all views show it at once. */
export function updateCachedConversation(id: number, changes: Partial<Conversation>) {
  queryClient.setQueryData<Conversation>(
    keyOf(conversationKey(id)),
    (cached) => cached && { ...cached, ...changes },
  )
  reviseList((list) =>
    list.map((head) =>
      head.id === id ? headOf({ messages: [], hasOlder: false, sources: [], ...head, ...changes }) : head,
    ),
  )
}

/** Puts a new conversation first in the list; it opens without being read. */
export function cacheNewConversation(record: ConversationRecord): Conversation {
  const conversation = normalizeConversation(record)
  const { id } = conversation
  queryClient.setQueryData<Conversation>(keyOf(conversationKey(id)), conversation)
  reviseList((list, page) => {
    const others = list.filter((head) => head.id !== id)
    return page ? others : [headOf(conversation), ...others]
  })
  return conversation
}

export function removeCachedConversation(id: number) {
  reviseList((list) => list.filter((head) => head.id !== id))
  removeCached(...conversationKey(id))
}
