import { watch } from 'vue'
import {
  friendsApi,
  friendsKey,
  type DirectConversationPage,
  type DirectMessageAccess,
  type FriendPerson,
  type RunTogether,
} from '@/lib/api/friends'
import type { DirectMessage } from '@/lib/api/talk'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { touchRecentTarget } from '@/talk/forward/targets'
import { withUpdates, type LoadedMessages } from '@/talk/log/loaded-messages'
import { useLog, type MessageAnchor } from '@/talk/log/useLog'
import { mergeChatMessages } from '@/talk/transcript'

/** A chat as far as it is known: its end is read once, then whatever came since. */
export interface Conversation extends LoadedMessages<DirectMessage> {
  person: FriendPerson | null
  access: DirectMessageAccess | null
  runTogether: RunTogether | null
  /** Up to where it is here. Who asks what came after it has read it all, and so tells the service. */
  cursor: string | null
  /** Up to where the runner has seen it: above the end new words come unseen. */
  seen: string | null
  /** Something has just come into sight that the service doesn't know to be read. */
  isNew: boolean
}

const keyOf = (userId: number) => [...friendsKey, 'chat', userId]
const queryKey = (userId: number) => [runnerId.value, ...keyOf(userId)]
const held = (userId: number) => queryClient.getQueryData<Conversation>(queryKey(userId))

const hasUnread = (messages: readonly DirectMessage[]) =>
  messages.some(({ mine, readAt, deleted }) => !mine && !readAt && !deleted)

/** A chat in which something was sent before its messages were loaded */
const NOT_LOADED: Conversation = {
  person: null,
  access: null,
  runTogether: null,
  cursor: null,
  seen: null,
  messages: [],
  hasOlder: true,
  isNew: false,
}

/** The page may be older than what was sent while it was loading. */
function firstOf(page: DirectConversationPage, sent: readonly DirectMessage[] = []): Conversation {
  const lastId = page.messages.at(-1)?.id ?? 0
  return {
    person: page.person ?? null,
    access: page.access ?? null,
    runTogether: page.runTogether ?? null,
    cursor: page.cursor ?? null,
    seen: null,
    messages: [...page.messages, ...sent.filter(({ id }) => id > lastId)],
    hasOlder: page.hasMore ?? false,
    isNew: hasUnread(page.messages),
  }
}

async function load(userId: number, isAtEnd: boolean): Promise<ApiEnvelope<Conversation>> {
  const before = held(userId)
  // It opens at its end, so that what came first was seen.
  const since = (!isAtEnd && before?.seen) || before?.cursor
  const answer = unwrapEnvelope(
    await (since ? friendsApi.messagesSince(userId, since) : friendsApi.messages(userId)),
  )
  // Older ones may have been read, and own ones sent, while this was on its way.
  const now = since ? held(userId) : undefined
  const page = answer.data
  if (!now) {
    touchRecentTarget(`dm:${userId}`)
    return { ...answer, data: firstOf(page, held(userId)?.messages) }
  }
  const data: Conversation = {
    ...withUpdates(now, page.messages, mergeChatMessages),
    access: page.access ?? now.access,
    cursor: page.cursor ?? now.cursor,
    seen: since ?? null,
    isNew: isAtEnd && hasUnread(page.messages),
  }
  return { ...answer, data }
}

/** Shows at once what the service answered to a change of messages, also in a chat that is still loading. */
export function holdMessages(userId: number, messages: readonly DirectMessage[]) {
  const key = queryKey(userId)
  // Nobody has opened the chat: it will be loaded whole.
  if (!queryClient.getQueryState(key)) return
  queryClient.setQueryData<Conversation>(key, (now = NOT_LOADED) =>
    withUpdates(now, messages, mergeChatMessages),
  )
}

/** Who isn't a friend yet is written to once. */
export function waitForReply(userId: number) {
  queryClient.setQueryData<Conversation>(queryKey(userId), (now) => {
    const isHeard = now?.messages.some(({ mine }) => !mine) ?? true
    if (!now?.access || now.access.level !== 'TEAMMATE' || isHeard) return now
    return { ...now, access: { ...now.access, canSend: false, waitingForReply: true } }
  })
}

const LOOK_EVERY_MS = 3000
const TELL_AFTER_MS = 300
const MOST_PAGES = 30

export function useConversation(userId: () => number, isAtEnd: () => boolean) {
  /** There is no way into the middle of a chat: a message is found by reading on towards it. */
  async function loadAt({
    before,
    around,
  }: MessageAnchor): Promise<ApiEnvelope<LoadedMessages<DirectMessage>>> {
    const id = userId()
    const sought = Number(around)
    let messages: readonly DirectMessage[] = []
    let first = before === undefined ? held(id)?.messages[0]?.id : Number(before)
    for (let count = 1; ; count += 1) {
      const answer = unwrapEnvelope(await friendsApi.messages(id, first))
      const { messages: older, hasMore = false } = answer.data
      messages = [...older, ...messages]
      first = older[0]?.id
      const isEnough = !around || (first !== undefined && first <= sought) || count === MOST_PAGES
      if (isEnough || !hasMore || first === undefined)
        return { ...answer, data: { messages, hasOlder: hasMore } }
    }
  }
  const log = useLog<DirectMessage, Conversation>({
    key: () => keyOf(userId()),
    load: () => load(userId(), isAtEnd()),
    loadAt,
    every: (talk) => talk !== undefined && (talk.isNew ? TELL_AFTER_MS : LOOK_EVERY_MS),
  })
  // People who are neither friends nor teammates get no messages, and all of them once they are again.
  watch(
    () => log.data.value?.access?.level,
    (level, before) => {
      if (level && before && (level === 'NONE') !== (before === 'NONE'))
        void queryClient.resetQueries({ queryKey: queryKey(userId()), exact: true })
    },
  )
  /** Pages name a message by its text. */
  return { ...log, openAt: (id: string | number) => log.openAt(Number(id)) }
}
