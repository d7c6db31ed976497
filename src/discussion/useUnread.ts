import { useDocumentVisibility, useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, watchEffect, type Ref } from 'vue'
import { discussionApi, discussionUnreadKey } from '@/lib/api/team-discussion'
import { invalidate } from '@/lib/requests/read'
import { useIsShown } from '@/lib/shown'
import { trackEvent } from '@/lib/telemetry'
import { toast } from '@/lib/toast'
import { requestedDiscussionMessage } from './open'
import { cacheAllRead, discussionOnScreen, type LoadedDiscussion } from './reading'

/** How long the runner must be at the end before everything counts as read: a card may load late, and push it away */
const SEEN_MS = 1000

interface Reading {
  teamId: number
  talk: Readonly<Ref<LoadedDiscussion | undefined>>
  /** When the discussion was last loaded or changed, in milliseconds */
  readAt: Readonly<Ref<number>>
  refetch: () => unknown
  /** False if the message can't be loaded */
  openAt: (messageId: number) => Promise<boolean>
  /** The runner is at the end of the discussion. */
  isFollowing: () => boolean
}

/**
 * Finds the first message that the runner hasn't read. The discussion opens there, also when they return to it, unless
 * they came for a certain message or were reading further up. Once they have been at its end for a moment, everything
 * counts as read.
 */
export function useUnread({ teamId, talk, readAt, refetch, openAt, isFollowing }: Reading) {
  const isShown = useIsShown()
  const visibility = useDocumentVisibility()
  const isLooking = computed(() => isShown.value && visibility.value === 'visible')

  /** The first message that was unread when the runner came */
  const firstNewId = ref<number | null>(null)
  /**
   * Since the runner came, the discussion has been loaded and scrolled to where they start reading. Until then, nothing
   * counts as read.
   */
  const isPlaced = ref(false)
  let lookedAt = 0
  /** A runner who was reading further up finds that position again. */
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
  /** The message for which the discussion was opened, until it has been scrolled to */
  let requestedId: number | null = null
  async function takeRequest() {
    if (requestedDiscussionMessage.value?.teamId === teamId) {
      requestedId = requestedDiscussionMessage.value.messageId
      requestedDiscussionMessage.value = null
    }
    if (requestedId === null || (await openAt(requestedId))) return
    requestedId = null
    toast.info('那条消息太早了，或者已经删了，没翻到')
  }

  let isChoosing = false
  async function choosePosition() {
    isChoosing = true
    await takeRequest()
    const { firstUnreadId } = talk.value!
    const hasNews = !isPlaced.value && !isReadingAbove && firstUnreadId !== null
    if (hasNews) {
      // If the first unread message can't be loaded, the discussion opens at the first loaded one after it.
      if (requestedId === null) await openAt(firstUnreadId)
      firstNewId.value = firstUnreadId
    }
    if (requestedId !== null) sought.value = String(requestedId)
    else if (hasNews) sought.value = 'unread'
    else isPlaced.value = true
    isChoosing = false
  }
  watch(
    [readAt, isLooking, requestedDiscussionMessage],
    () => {
      const isDue = !isPlaced.value || requestedDiscussionMessage.value?.teamId === teamId
      if (talk.value && isLooking.value && isDue && !isChoosing && readAt.value >= lookedAt)
        void choosePosition()
    },
    { immediate: true },
  )

  // ---- Read ----

  const newestId = computed(() => talk.value?.messages.at(-1)?.id ?? 0)
  let reportedId = 0
  async function reportRead() {
    const { unreadCount } = talk.value!
    const id = newestId.value
    if (id <= reportedId || (reportedId === 0 && !unreadCount)) return
    reportedId = id
    try {
      const { code } = await discussionApi.markDiscussionRead(teamId, id)
      if (code !== 200) throw new Error('refused')
    } catch {
      // Reported again when a message arrives or the runner returns to the end.
      reportedId = 0
      return
    }
    if (unreadCount) trackEvent('team_discussion_read', { teamId, messageCount: unreadCount })
    await cacheAllRead(teamId)
    void invalidate(...discussionUnreadKey)
  }
  const seen = useTimeoutFn(reportRead, SEEN_MS, { immediate: false })
  watch(
    () => isPlaced.value && isLooking.value && isFollowing() && newestId.value,
    (id) => (id ? seen.start() : seen.stop()),
  )

  watchEffect(() => {
    discussionOnScreen.value = isLooking.value ? { teamId, isAtEnd: isFollowing() } : null
  })
  onScopeDispose(() => {
    discussionOnScreen.value = null
  })

  return {
    firstNewId,
    sought,
    /** To be called once the discussion has scrolled to `sought` */
    led() {
      requestedId = null
      isPlaced.value = true
    },
    /** A runner who writes has read what was new. */
    answered: () => void (firstNewId.value = null),
  }
}
