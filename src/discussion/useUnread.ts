import { useDocumentVisibility } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, watchEffect, type Ref } from 'vue'
import { discussionApi, discussionUnreadKey } from '@/lib/api/team-discussion'
import { changed } from '@/lib/requests/read'
import { useShown } from '@/lib/shown'
import { trackEvent } from '@/lib/telemetry'
import { holdAllRead, talkOnScreen, type TeamTalk } from './reading'

interface Reading {
  teamId: number
  talk: Readonly<Ref<TeamTalk | undefined>>
  /** When it was last read, in milliseconds */
  readAt: Readonly<Ref<number>>
  refetch: () => unknown
  openAt: (messageId: number) => Promise<unknown>
  /** The runner is at its end. */
  isFollowing: () => boolean
}

/**
 * What the runner hasn't seen yet. The talk opens above it, also after a while elsewhere; only what stood before their
 * eyes counts as read.
 */
export function useUnread({ teamId, talk, readAt, refetch, openAt, isFollowing }: Reading) {
  const isShown = useShown()
  const visibility = useDocumentVisibility()
  const isLooking = computed(() => isShown.value && visibility.value === 'visible')

  /** The first message that is new in this sitting */
  const firstNewId = ref<number | null>(null)
  /** Until the talk was read anew and stands in its place, nothing has been seen. */
  const isPlaced = ref(false)
  let lookedAt = 0
  /** Whoever was reading further up comes back to that. */
  let isReadingAbove = false
  watch(
    isLooking,
    (isBack) => {
      if (isPlaced.value) isReadingAbove = !isFollowing()
      isPlaced.value = false
      if (!isBack) return
      lookedAt = Date.now()
      void refetch()
    },
    { immediate: true },
  )

  const sought = ref<string>()
  let isPlacing = false
  async function place() {
    const { firstUnreadId } = talk.value!
    if (isReadingAbove || firstUnreadId === null) {
      isPlaced.value = true
      return
    }
    isPlacing = true
    // Where it can't be reached, the talk opens at the first of them that is here.
    await openAt(firstUnreadId)
    firstNewId.value = firstUnreadId
    sought.value = 'unread'
    isPlacing = false
  }
  watch(
    [readAt, isLooking],
    () => {
      const isDue = !isPlaced.value && !isPlacing && readAt.value >= lookedAt
      if (talk.value && isLooking.value && isDue) void place()
    },
    { immediate: true },
  )

  // ---- Read ----

  const newestId = computed(() => talk.value?.messages.at(-1)?.id ?? 0)
  let toldId = 0
  async function tellRead() {
    const { unreadCount } = talk.value!
    const id = newestId.value
    if (id <= toldId || (toldId === 0 && !unreadCount)) return
    toldId = id
    try {
      const { code } = await discussionApi.markDiscussionRead(teamId, id)
      if (code !== 200) throw new Error('refused')
    } catch {
      // The next message, or the next visit, tells it.
      toldId = 0
      return
    }
    if (unreadCount) trackEvent('team_discussion_read', { teamId, messageCount: unreadCount })
    await holdAllRead(teamId)
    void changed(...discussionUnreadKey)
  }
  watch(
    () => isPlaced.value && isLooking.value && isFollowing() && newestId.value,
    (id) => id && void tellRead(),
  )

  watchEffect(() => {
    talkOnScreen.value = isLooking.value ? { teamId, isAtEnd: isFollowing() } : null
  })
  onScopeDispose(() => {
    talkOnScreen.value = null
  })

  return {
    firstNewId,
    sought,
    /** They stand where it was sought. */
    led: () => void (isPlaced.value = true),
    /** Who answers has read what was new. */
    answered: () => void (firstNewId.value = null),
  }
}
