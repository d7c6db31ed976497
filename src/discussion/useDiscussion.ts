import { computed, ref, watch, type Ref } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { discussionApi, discussionKey, type DiscussionMessage } from '@/lib/api/team-discussion'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { useMessageLog } from '@/talk/log/useMessageLog'
import type { UnsentMessage } from '@/talk/sending/talks'
import { useMessageSending } from '@/talk/sending/useMessageSending'
import { buildTranscriptItems, insertUnreadMarker, type TranscriptItem } from '@/talk/transcript'
import { discussionOutbox } from './open'
import { cacheLoadedMessage, loadDiscussion, loadDiscussionAt } from './reading'
import { asDiscussionMessage } from './rows/as-direct-message'
import { useUnread } from './useUnread'

const POLL_MS = 5000
const ANSWER_MS = 2000
/** After this time, an answer of the coach is no longer expected. */
const ANSWERING_MS = 90_000

export interface DiscussionRow {
  key: string
  item: TranscriptItem<DiscussionMessage>
  unsent?: UnsentMessage
}

/** A team's discussion as the runner sees it: stored and unsent messages, and which ones are new */
export function useDiscussion(
  teamId: number,
  frame: Readonly<Ref<{ isFollowing: boolean; followNewest: () => void } | null>>,
) {
  const log = useMessageLog({
    key: () => discussionKey(teamId),
    load: () => loadDiscussion(teamId),
    loadAt: (anchor) => loadDiscussionAt(teamId, anchor),
    every: POLL_MS,
  })
  const { data: talk, messages } = log
  /** Whether the runner is at the end of the discussion, not only at the end of an older part */
  const isFollowing = () => !log.isApart.value && (frame.value?.isFollowing ?? false)

  const sending = useMessageSending(discussionOutbox, 'team', teamId, () => messages.value)
  const unread = useUnread({
    teamId,
    talk,
    readAt: log.dataUpdatedAt,
    refetch: () => log.refetch({ cancelRefetch: false }),
    openAt: log.openAt,
    isFollowing,
  })

  // ---- Rows ----

  const user = useUserStore()
  const me = computed(() => ({
    userId: runnerId.value ?? 0,
    displayName: user.displayName,
    avatarObject: user.userInfo?.avatarObject,
  }))
  const unsent = computed(() =>
    sending.unsent.value.map((one) => ({ one, message: asDiscussionMessage(one, me.value) })),
  )
  /** The runner's own message keeps its row when the service's copy arrives, and when it is deleted. */
  const ownKeys = new Map<number, string>()
  const keyOf = ({ id, author, clientRequestId }: DiscussionMessage) => {
    // A deleted message no longer has a request id.
    if (clientRequestId && author.userId === me.value.userId) ownKeys.set(id, clientRequestId)
    return ownKeys.get(id) ?? String(id)
  }
  const rows = computed(() => {
    const waiting = new Map(unsent.value.map(({ one, message }) => [message.id, one]))
    const outgoing = log.isApart.value ? [] : unsent.value.map(({ message }) => message)
    const items = buildTranscriptItems([...messages.value, ...outgoing])
    return insertUnreadMarker(items, unread.firstNewId.value).map((item): DiscussionRow =>
      item.type === 'message'
        ? { key: keyOf(item.message), item, unsent: waiting.get(item.message.id) }
        : { key: item.id, item },
    )
  })

  // ---- New messages while the runner reads further up ----

  const seenId = ref(0)
  const newestId = () => talk.value?.messages.at(-1)?.id ?? 0
  watch([() => talk.value !== undefined, isFollowing, () => isFollowing() && newestId()], () => {
    seenId.value = newestId()
  })
  const newCount = computed(() => {
    const isNew = ({ id, author }: DiscussionMessage) =>
      id > seenId.value && author.userId !== me.value.userId
    return talk.value?.messages.filter(isNew).length ?? 0
  })

  // ---- Scrolling to a message ----

  /** False if the message can't be loaded */
  async function jumpTo(id: number): Promise<boolean> {
    if (!(await log.openAt(id))) return false
    unread.sought.value = String(id)
    return true
  }
  async function lead(id: number, otherwise: string) {
    if (!(await jumpTo(id))) toast.info(otherwise)
  }

  // ---- The coach, while he answers ----

  const pendingQuestionId = computed(() => {
    const last = messages.value
      .filter(({ ai }) => ai && ai.status !== 'DONE' && ai.status !== 'FAILED')
      .at(-1)
    return last && Date.now() - Date.parse(last.createdAt) < ANSWERING_MS ? last.id : null
  })
  const { data: answer } = useRead(
    () => discussionKey(teamId, 'answer', pendingQuestionId.value),
    () => discussionApi.getDiscussionMessage(teamId, pendingQuestionId.value!),
    { when: () => pendingQuestionId.value !== null, every: ANSWER_MS },
  )
  watch(answer, (message) => message && cacheLoadedMessage(message))

  return {
    log: {
      ...log,
      /** The line `unread` needs no loading: it is drawn together with the new messages. */
      openAt: async (id: string | number) => id === 'unread' || log.openAt(Number(id)),
    },
    rows,
    sending,
    unread,
    newCount,
    isEmpty: computed(() => talk.value !== undefined && !rows.value.length),
    jumpTo,
    lead,
  }
}
export type Discussion = ReturnType<typeof useDiscussion>
