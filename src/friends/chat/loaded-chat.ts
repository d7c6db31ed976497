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
import { withUpdatedMessages, type LoadedMessages } from '@/talk/log/loaded-messages'
import { useMessageLog, type MessageAnchor } from '@/talk/log/useMessageLog'
import { mergeChatMessages } from '@/talk/transcript'

/** The loaded part of a chat. Refreshing it loads only new and changed messages. */
export interface LoadedChat extends LoadedMessages<DirectMessage> {
  /** False while `messages` has only what the runner sent before the chat was loaded */
  isLoaded: boolean
  person: FriendPerson | null
  access: DirectMessageAccess | null
  runTogether: RunTogether | null
  /**
   * How far the chat is loaded. Sent as `since`, it also tells the service that the runner has read everything up to
   * here.
   */
  cursor: string | null
  /**
   * How far the runner has seen the chat. While they read further up, this is sent instead of `cursor`, so that new
   * messages stay unread.
   */
  seen: string | null
  /** New messages are on the screen, and the service doesn't know yet that they were read. */
  isNew: boolean
}

const keyOf = (userId: number) => [...friendsKey, 'chat', userId]
const queryKey = (userId: number) => [runnerId.value, ...keyOf(userId)]
const cached = (userId: number) => queryClient.getQueryData<LoadedChat>(queryKey(userId))

const hasUnread = (messages: readonly DirectMessage[]) =>
  messages.some(({ mine, readAt, deleted }) => !mine && !readAt && !deleted)

/** A chat in which something was sent before its messages were loaded */
const NOT_LOADED: LoadedChat = {
  isLoaded: false,
  person: null,
  access: null,
  runTogether: null,
  cursor: null,
  seen: null,
  messages: [],
  hasOlder: false,
  isNew: false,
}

/** Messages that were sent while `page` was loading may be missing from it. */
function firstOf(page: DirectConversationPage, sent: readonly DirectMessage[] = []): LoadedChat {
  const lastId = page.messages.at(-1)?.id ?? 0
  return {
    isLoaded: true,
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

async function load(userId: number, isAtEnd: boolean): Promise<ApiEnvelope<LoadedChat>> {
  const before = cached(userId)
  // After the first load there is no `seen`, but a chat opens at its end, so its messages have been seen.
  const since = (!isAtEnd && before?.seen) || before?.cursor
  const answer = unwrapEnvelope(
    await (since ? friendsApi.messagesSince(userId, since) : friendsApi.messages(userId)),
  )
  // Meanwhile, older messages may have been loaded, and new ones sent.
  const now = since ? cached(userId) : undefined
  const page = answer.data
  if (!now) {
    touchRecentTarget(`dm:${userId}`)
    return { ...answer, data: firstOf(page, cached(userId)?.messages) }
  }
  const data: LoadedChat = {
    ...withUpdatedMessages(now, page.messages, mergeChatMessages),
    access: page.access ?? now.access,
    cursor: page.cursor ?? now.cursor,
    seen: since ?? null,
    isNew: isAtEnd && hasUnread(page.messages),
  }
  return { ...answer, data }
}

/** Shows sent or changed messages at once, also in a chat that is still loading. */
export function cacheMessages(userId: number, messages: readonly DirectMessage[]) {
  const key = queryKey(userId)
  // A chat that isn't in the cache is loaded when it opens.
  if (!queryClient.getQueryState(key)) return
  queryClient.setQueryData<LoadedChat>(key, (now = NOT_LOADED) =>
    withUpdatedMessages(now, messages, mergeChatMessages),
  )
}

/** A teammate who isn't a friend yet gets one message; the next one must wait for their reply. */
export function cacheWaitingForReply(userId: number) {
  queryClient.setQueryData<LoadedChat>(queryKey(userId), (now) => {
    const hasReply = now?.messages.some(({ mine }) => !mine) ?? true
    if (!now?.access || now.access.level !== 'TEAMMATE' || hasReply) return now
    return { ...now, access: { ...now.access, canSend: false, waitingForReply: true } }
  })
}

const LOOK_EVERY_MS = 3000
const TELL_AFTER_MS = 300
const MAX_PAGES = 30

export function useLoadedChat(userId: () => number, isAtEnd: () => boolean) {
  /**
   * The service can't load the middle of a chat, so older pages are loaded until the message `around` is among them, up
   * to `MAX_PAGES`.
   */
  async function loadAt({
    before,
    around,
  }: MessageAnchor): Promise<ApiEnvelope<LoadedMessages<DirectMessage>>> {
    const id = userId()
    const sought = Number(around)
    let messages: readonly DirectMessage[] = []
    let first = before === undefined ? cached(id)?.messages[0]?.id : Number(before)
    for (let count = 1; ; count += 1) {
      const answer = unwrapEnvelope(await friendsApi.messages(id, first))
      const { messages: older, hasMore = false } = answer.data
      messages = [...older, ...messages]
      first = older[0]?.id
      const isEnough = !around || (first !== undefined && first <= sought) || count === MAX_PAGES
      if (isEnough || !hasMore || first === undefined)
        return { ...answer, data: { messages, hasOlder: hasMore } }
    }
  }
  const log = useMessageLog<DirectMessage, LoadedChat>({
    key: () => keyOf(userId()),
    load: () => load(userId(), isAtEnd()),
    loadAt,
    every: (talk) => talk !== undefined && (talk.isNew ? TELL_AFTER_MS : LOOK_EVERY_MS),
  })
  // At the access level `NONE` the service sends no messages, so the chat is loaded anew when that begins or ends.
  watch(
    () => log.data.value?.access?.level,
    (level, before) => {
      if (level && before && (level === 'NONE') !== (before === 'NONE'))
        void queryClient.resetQueries({ queryKey: queryKey(userId()), exact: true })
    },
  )
  /** `LogFrame` passes the id as text. */
  return { ...log, openAt: (id: string | number) => log.openAt(Number(id)) }
}
