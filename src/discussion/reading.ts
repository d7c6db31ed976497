import { shallowRef } from 'vue'
import {
  discussionApi,
  discussionKey,
  type DiscussionMessage,
  type DiscussionPage,
  type PageQuery,
} from '@/lib/api/team-discussion'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient } from '@/lib/requests/read'
import { onAccountChange, runnerId } from '@/lib/session'
import { touchRecentTarget } from '@/talk/forward/targets'
import { withUpdates, type LoadedMessages } from '@/talk/log/loaded-messages'
import type { MessageAnchor } from '@/talk/log/useLog'
import { mergeMessagesById } from '@/talk/transcript'

/** The discussion before the runner's eyes; at its end they see for themselves what is said. */
export const talkOnScreen = shallowRef<{ teamId: number; isAtEnd: boolean } | null>(null)
onAccountChange(() => {
  talkOnScreen.value = null
})

/** What is known of a team's discussion: its end, read once, and whatever came or changed since */
export interface TeamTalk extends LoadedMessages<DiscussionMessage> {
  /** By which the service tells what has changed since */
  cursor: string | null
  /** The last message that a read has brought: an own one may stand behind a mate's that isn't here yet. */
  reachedId: number
  firstUnreadId: number | null
  unreadCount: number
}

const withMessages = (held: TeamTalk, news: readonly DiscussionMessage[]): TeamTalk =>
  withUpdates(held, news, mergeMessagesById)

const PAGE = 40
const LARGEST_PAGE = 100

const keyOf = (teamId: number) => [runnerId.value, ...discussionKey(teamId)]
export const heldTalk = (teamId: number) => queryClient.getQueryData<TeamTalk>(keyOf(teamId))

const read = async (teamId: number, query: PageQuery, background = false): Promise<DiscussionPage> =>
  unwrapEnvelope(await discussionApi.getDiscussionMessages(teamId, query, { background })).data
const answer = <T>(data: T): ApiEnvelope<T> => ({ code: 200, data })

// ---- Further up ----

/** Beside a message, or on both sides of one that may be a year old */
export async function loadAt(teamId: number, { before, after, around }: MessageAnchor, background = false) {
  const [end, start] = [around ?? before, around ?? after].map((id) => (id === undefined ? null : Number(id)))
  const [older, newer] = await Promise.all([
    end === null ? null : read(teamId, { beforeId: around ? end! + 1 : end!, limit: PAGE }, background),
    start === null ? null : read(teamId, { afterId: start!, limit: PAGE }, background),
  ])
  return answer<LoadedMessages<DiscussionMessage>>({
    messages: [...(older?.items ?? []), ...(newer?.items ?? [])],
    hasOlder: older?.hasMoreBefore ?? false,
    hasNewer: newer?.items.length === PAGE,
  })
}

// ---- Its end ----

const lastIdOf = (messages: readonly DiscussionMessage[], least = 0) => messages.at(-1)?.id ?? least

async function begin(teamId: number): Promise<TeamTalk> {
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

async function catchUp(teamId: number, held: TeamTalk): Promise<TeamTalk> {
  const arrived: DiscussionMessage[] = []
  let { reachedId, firstUnreadId, unreadCount } = held
  for (let isMore = true; isMore;) {
    const page = await read(teamId, { afterId: reachedId, limit: LARGEST_PAGE }, true)
    arrived.push(...page.items)
    isMore = page.items.length === LARGEST_PAGE
    reachedId = lastIdOf(page.items, reachedId)
    firstUnreadId = page.firstUnreadMessageId || null
    unreadCount = page.unreadCount ?? unreadCount
  }
  const changes = held.cursor ? await read(teamId, { updatedSince: held.cursor }, true) : null
  // Something may have been said or pressed here meanwhile.
  const now = heldTalk(teamId) ?? held
  // What came after the last look at what is new comes with the next one.
  const changed = changes?.items.filter(({ id }) => id <= reachedId) ?? []
  return {
    ...withMessages(now, [...arrived, ...changed]),
    cursor: changes?.cursor ?? held.cursor,
    reachedId,
    firstUnreadId,
    unreadCount,
  }
}

export async function loadTalk(teamId: number): Promise<ApiEnvelope<TeamTalk>> {
  const held = heldTalk(teamId)
  return answer(held ? await catchUp(teamId, held) : await begin(teamId))
}

// ---- What was said or pressed here ----

async function revise(teamId: number, change: (held: TeamTalk) => TeamTalk) {
  if (!heldTalk(teamId)) return
  // An answer on its way is from before.
  await queryClient.cancelQueries({ queryKey: keyOf(teamId), exact: true })
  queryClient.setQueryData<TeamTalk>(keyOf(teamId), (held) => held && change(held))
}

/** The service's copy of a message takes its place. */
export const holdMessage = (message: DiscussionMessage) =>
  revise(message.teamId, (held) => withMessages(held, [message]))

/** The same for what nobody here has changed */
export const showMessage = (message: DiscussionMessage) =>
  queryClient.setQueryData<TeamTalk>(keyOf(message.teamId), (held) => held && withMessages(held, [message]))

export const holdAllRead = (teamId: number) =>
  revise(teamId, (held) => ({ ...held, firstUnreadId: null, unreadCount: 0 }))

/** Somebody's words are gone from all of them, or are there again. */
export const readDiscussionsAnew = () =>
  queryClient.resetQueries({
    predicate: ({ queryKey: [, room, , part] }) => room === 'team' && part === 'discussion',
  })
