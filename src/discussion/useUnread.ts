import { useDocumentVisibility } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, watchEffect, type Ref } from 'vue'
import { discussionApi, discussionUnreadKey } from '@/lib/api/team-discussion'
import { invalidate } from '@/lib/requests/read'
import { useShown } from '@/lib/shown'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { soughtInTeam } from './open'
import { holdAllRead, talkOnScreen, type TeamTalk } from './reading'

interface Reading {
  teamId: number
  talk: Readonly<Ref<TeamTalk | undefined>>
  /** When it was last read, in milliseconds */
  readAt: Readonly<Ref<number>>
  refetch: () => unknown
  /** False where it can't be reached */
  openAt: (messageId: number) => Promise<boolean>
  /** The runner is at its end. */
  isFollowing: () => boolean
}

/**
 * What the runner hasn't seen yet. The talk opens above it, also after a while elsewhere, unless they came for a certain
 * message; only what stood before their eyes counts as read.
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
  /** The message that a notice or a link is about, until the runner stands before it */
  let calledTo: number | null = null
  async function takeCall() {
    if (soughtInTeam.value?.teamId === teamId) {
      calledTo = soughtInTeam.value.messageId
      soughtInTeam.value = null
    }
    if (calledTo === null || (await openAt(calledTo))) return
    calledTo = null
    toast.info('那条消息太早了，或者已经删了，没翻到')
  }

  let isPlacing = false
  async function place() {
    isPlacing = true
    await takeCall()
    const { firstUnreadId } = talk.value!
    const hasNews = !isPlaced.value && !isReadingAbove && firstUnreadId !== null
    if (hasNews) {
      // Where it can't be reached, the talk opens at the first of them that is here.
      if (calledTo === null) await openAt(firstUnreadId)
      firstNewId.value = firstUnreadId
    }
    if (calledTo !== null) sought.value = String(calledTo)
    else if (hasNews) sought.value = 'unread'
    else isPlaced.value = true
    isPlacing = false
  }
  watch(
    [readAt, isLooking, soughtInTeam],
    () => {
      const isDue = !isPlaced.value || soughtInTeam.value?.teamId === teamId
      if (talk.value && isLooking.value && isDue && !isPlacing && readAt.value >= lookedAt) void place()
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
    void invalidate(...discussionUnreadKey)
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
    led() {
      calledTo = null
      isPlaced.value = true
    },
    /** Who answers has read what was new. */
    answered: () => void (firstNewId.value = null),
  }
}
