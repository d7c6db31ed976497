import { chatApi, type ChatMessage, type ConversationRecord, type ConversationSource } from '@/lib/api/coach'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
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
import { withNews, withOlder, type LoadedMessages } from '@/talk/log/loaded-messages'
import type { MessageAnchor } from '@/talk/log/useLog'
import {
  firstUserAt,
  normalizeConversation,
  normalizeConversationSources,
  normalizeServerMessage,
  type Conversation,
  type ConversationHead,
} from './records'

/** The conversations as the service holds them, read once for all who show them */

export const CONVERSATIONS = ['coach', 'conversations'] as const
export const conversationKey = (id: number | null) => ['coach', 'conversation', id] as const

const keyOf = (key: readonly unknown[]) => [runnerId.value, ...key]
export const heldConversations = () => cachedEntries<ConversationHead>(...CONVERSATIONS)
export const heldConversation = (id: number) =>
  queryClient.getQueryData<Conversation>(keyOf(conversationKey(id)))

const dataOf = <T>(answer: ApiEnvelope<T>): T => unwrapEnvelope(answer).data
const answer = <T>(data: T): ApiEnvelope<T> => ({ code: 200, data })

const headOf = ({
  messages: _messages,
  hasOlder: _hasOlder,
  sources: _sources,
  ...head
}: Conversation): ConversationHead => head

export async function loadConversations(before: number | null, limit: number) {
  const records = dataOf(await chatApi.listConversations({ limit, before: before ?? undefined }))
  const known = new Map(heldConversations()?.map((head) => [head.id, head]))
  return answer(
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

/** They name the state in which each was read last: one that hasn't changed since doesn't travel again. */
const tags = new Map<number, string | null>()
onAccountChange(() => tags.clear())

/** For a service that tells of the reading desk only when it is asked; the desk stays as it was where it can't be read. */
const loadSources = async (id: number) =>
  chatApi
    .listConversationSources(id)
    .then(dataOf)
    .catch(() => heldConversation(id)?.sources ?? [])

const PAUSE_MS = 600

export async function loadConversation(id: number) {
  const isHeld = heldConversation(id) !== undefined
  const read = () => chatApi.getConversationIfChanged(id, isHeld ? tags.get(id) : null)
  // Whoever has nothing to look at gets a second try.
  const found = await (isHeld ? read() : read().catch(() => wait(PAUSE_MS).then(read)))
  if (!found) return answer(heldConversation(id)!)
  const record = dataOf(found)
  const sources = record.sources ?? (await loadSources(id))
  const conversation = withOlder(heldConversation(id), {
    ...normalizeConversation({ ...record, sources }),
    id,
  })
  tags.set(id, found.tag)
  reviseList((list) => list.map((head) => (head.id === id ? headOf(conversation) : head)))
  return answer(conversation)
}

export async function loadMessages(id: number, place: MessageAnchor) {
  const { messages, hasMoreBefore, hasMoreAfter } = dataOf(await chatApi.getMessages(id, place))
  return answer<LoadedMessages<ChatMessage>>({
    messages: messages.map(normalizeServerMessage),
    hasOlder: hasMoreBefore,
    hasNewer: hasMoreAfter,
  })
}

/** One that is held already will do. */
export const readConversation = async (id: number) =>
  heldConversation(id) ?? (await readOnce(conversationKey(id), () => loadConversation(id)))

export async function readConversationAgain(id: number) {
  await invalidate(...conversationKey(id))
  return readOnce(conversationKey(id), () => loadConversation(id))
}

// ---- What is known before it is read again ----

/** An answer was heard whole. `former` are the messages of an earlier try. */
export async function holdAnswered(id: number, turn: readonly ChatMessage[], former: readonly string[]) {
  const held = heldConversation(id)
  if (!held) return readConversationAgain(id)
  const before = held.messages.filter((message) => !former.includes(message.id ?? ''))
  const messages = withNews(before, turn)
  await cacheAnswer({ ...held, messages }, ...conversationKey(id))
  revise(id, { firstUserAt: held.firstUserAt ?? firstUserAt({ ...held, messages }) })
  return { ...held, messages }
}

/** What one change makes of the desk: a changed source keeps its place, a new one comes last. */
function withSource(
  sources: readonly ConversationSource[],
  one: ConversationSource | undefined,
  changedId: number | undefined,
) {
  if (one && sources.some(({ id }) => id === changedId))
    return sources.map((source) => (source.id === changedId ? one : source))
  return [...sources.filter(({ id }) => id !== changedId && id !== one?.id), ...(one ? [one] : [])]
}

/** What the service tells of the reading desk after a change: all of it, or the one source that is meant. */
export async function holdSources(id: number, told: unknown, sourceId?: number) {
  const held = heldConversation(id)
  if (!held) return
  const [one] = normalizeConversationSources([told])
  const sources = Array.isArray(told)
    ? normalizeConversationSources(told)
    : withSource(held.sources, one, sourceId)
  await cacheAnswer({ ...held, sources }, ...conversationKey(id))
  revise(id, { sourceCount: sources.length })
}

/** After one was taken off: the service may tell of what is left, or of the one that is gone. */
export const dropSource = (id: number, told: unknown, sourceId: number) =>
  holdSources(id, Array.isArray(told) ? told : null, sourceId)

const reviseList = (
  revise: (list: readonly ConversationHead[], page: number) => readonly ConversationHead[],
) => updateCachedEntries(CONVERSATIONS, revise)

/** Shows a change everywhere at once. */
export function revise(id: number, changes: Partial<Conversation>) {
  queryClient.setQueryData<Conversation>(
    keyOf(conversationKey(id)),
    (held) => held && { ...held, ...changes },
  )
  reviseList((list) =>
    list.map((head) =>
      head.id === id ? headOf({ messages: [], hasOlder: false, sources: [], ...head, ...changes }) : head,
    ),
  )
}

/** A new one stands first in the list, and opens without being read. */
export function holdNew(record: ConversationRecord): Conversation {
  const conversation = normalizeConversation(record)
  const { id } = conversation
  queryClient.setQueryData<Conversation>(keyOf(conversationKey(id)), conversation)
  reviseList((list, page) => {
    const others = list.filter((head) => head.id !== id)
    return page ? others : [headOf(conversation), ...others]
  })
  return conversation
}

export function dropConversation(id: number) {
  reviseList((list) => list.filter((head) => head.id !== id))
  removeCached(...conversationKey(id))
}
