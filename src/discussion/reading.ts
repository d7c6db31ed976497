import { shallowRef } from 'vue'
import {
  discussionApi,
  discussionKey,
  type DiscussionMessage,
  type DiscussionPage,
  type DiscussionPageQuery,
} from '@/lib/api/team-discussion'
import { answerWith, dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient } from '@/lib/requests/read'
import { onAccountChange, runnerId } from '@/lib/session'
import { touchRecentTarget } from '@/talk/forward/targets'
import { withUpdatedMessages, type LoadedMessages } from '@/talk/log/loaded-messages'
import type { MessageAnchor } from '@/talk/log/useMessageLog'
import { mergeMessagesById } from '@/talk/transcript'

/** The discussion on the screen. A runner who is at its end gets no notifications of its new messages. */
export const discussionOnScreen = shallowRef<{ teamId: number; isAtEnd: boolean } | null>(null)
onAccountChange(() => {
  discussionOnScreen.value = null
})

/** The loaded part of a discussion: its end is loaded once, later only what is new or changed. */
export interface LoadedDiscussion extends LoadedMessages<DiscussionMessage> {
  /** Sent to the service to ask what has changed since the last load */
  cursor: string | null
  /** The next load asks for messages after this one. Some may be here already, such as the runner's own. */
  reachedId: number
  firstUnreadId: number | null
  unreadCount: number
}

const withMessages = (loaded: LoadedDiscussion, news: readonly DiscussionMessage[]): LoadedDiscussion =>
  withUpdatedMessages(loaded, news, mergeMessagesById)

const PAGE = 40
const LARGEST_PAGE = 100

const keyOf = (teamId: number) => [runnerId.value, ...discussionKey(teamId)]
export const cachedDiscussion = (teamId: number) => queryClient.getQueryData<LoadedDiscussion>(keyOf(teamId))

const read = (teamId: number, query: DiscussionPageQuery, background = false): Promise<DiscussionPage> =>
  dataOf(discussionApi.getDiscussionMessages(teamId, query, { background }))

// ---- Older messages ----

/** Loads messages on one side of a given one, or on both sides, however old it is. */
export async function loadDiscussionAt(
  teamId: number,
  { before, after, around }: MessageAnchor,
  background = false,
) {
  const [end, start] = [around ?? before, around ?? after].map((id) => (id === undefined ? null : Number(id)))
  const [older, newer] = await Promise.all([
    end === null ? null : read(teamId, { beforeId: around ? end! + 1 : end!, limit: PAGE }, background),
    start === null ? null : read(teamId, { afterId: start!, limit: PAGE }, background),
  ])
  return answerWith<LoadedMessages<DiscussionMessage>>({
    messages: [...(older?.items ?? []), ...(newer?.items ?? [])],
    hasOlder: older?.hasMoreBefore ?? false,
    hasNewer: newer?.items.length === PAGE,
  })
}

// ---- The end ----

const lastIdOf = (messages: readonly DiscussionMessage[], least = 0) => messages.at(-1)?.id ?? least

async function begin(teamId: number): Promise<LoadedDiscussion> {
  const { items, cursor, hasMoreBefore, firstUnreadMessageId, unreadCount } = await read(teamId, {
    limit: PAGE,
  })
  touchRecentTarget(`team:${teamId}`)
  return {
    messages: items,
    hasOlder: hasMoreBefore ?? false,
    cursor: cursor ?? null,
    reachedId: lastIdOf(items),
    firstUnreadId: firstUnreadMessageId || null,
    unreadCount: unreadCount ?? 0,
  }
}

async function catchUp(teamId: number, loaded: LoadedDiscussion): Promise<LoadedDiscussion> {
  const arrived: DiscussionMessage[] = []
  let { reachedId, firstUnreadId, unreadCount } = loaded
  for (let isMore = true; isMore;) {
    const page = await read(teamId, { afterId: reachedId, limit: LARGEST_PAGE }, true)
    arrived.push(...page.items)
    isMore = page.items.length === LARGEST_PAGE
    reachedId = lastIdOf(page.items, reachedId)
    firstUnreadId = page.firstUnreadMessageId || null
    unreadCount = page.unreadCount ?? unreadCount
  }
  const changes = loaded.cursor ? await read(teamId, { updatedSince: loaded.cursor }, true) : null
  // Meanwhile the runner may have written or changed something.
  const now = cachedDiscussion(teamId) ?? loaded
  // Changed messages beyond `reachedId` arrived after the last page was read. The next load brings them.
  const changed = changes?.items.filter(({ id }) => id <= reachedId) ?? []
  return {
    ...withMessages(now, [...arrived, ...changed]),
    cursor: changes?.cursor ?? loaded.cursor,
    reachedId,
    firstUnreadId,
    unreadCount,
  }
}

export async function loadDiscussion(teamId: number): Promise<ApiEnvelope<LoadedDiscussion>> {
  const loaded = cachedDiscussion(teamId)
  return answerWith(loaded ? await catchUp(teamId, loaded) : await begin(teamId))
}

// ---- What the runner writes or changes ----

async function revise(teamId: number, change: (loaded: LoadedDiscussion) => LoadedDiscussion) {
  if (!cachedDiscussion(teamId)) return
  // A load that is still running would bring back the earlier state.
  await queryClient.cancelQueries({ queryKey: keyOf(teamId), exact: true })
  queryClient.setQueryData<LoadedDiscussion>(keyOf(teamId), (loaded) => loaded && change(loaded))
}

/** Updates the cached discussion with the service's latest copy of a message. */
export const cacheMessage = (message: DiscussionMessage) =>
  revise(message.teamId, (loaded) => withMessages(loaded, [message]))

/** Like `cacheMessage`, for a message that wasn't changed here: a running load isn't cancelled. */
export const cacheLoadedMessage = (message: DiscussionMessage) =>
  queryClient.setQueryData<LoadedDiscussion>(
    keyOf(message.teamId),
    (loaded) => loaded && withMessages(loaded, [message]),
  )

export const cacheAllRead = (teamId: number) =>
  revise(teamId, (loaded) => ({ ...loaded, firstUnreadId: null, unreadCount: 0 }))

/** After somebody was blocked or unblocked, their messages disappear from all discussions, or return. */
export const reloadDiscussions = () =>
  queryClient.resetQueries({
    predicate: ({ queryKey: [, room, , part] }) => room === 'team' && part === 'discussion',
  })
