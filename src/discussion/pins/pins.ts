import { computed, watch } from 'vue'
import { discussionApi, discussionKey, type DiscussionMessage } from '@/lib/api/team-discussion'
import { useRead } from '@/lib/requests/read'

const LOOK_EVERY_MS = 30_000

/** The team's pinned messages */
export function usePins(teamId: number, messages: () => readonly DiscussionMessage[]) {
  // Somebody may pin or unpin a message that isn't loaded.
  const { data, refetch } = useRead(
    discussionKey(teamId, 'pins'),
    () => discussionApi.getDiscussionPins(teamId),
    { every: LOOK_EVERY_MS },
  )
  /** Changes when a loaded message is pinned or unpinned, here or by somebody else. */
  const pinned = computed(() =>
    messages()
      .flatMap(({ id, pinnedAt, deletedAt }) => (pinnedAt && !deletedAt ? id : []))
      .join(' '),
  )
  watch(pinned, () => void refetch())
  return computed(() => data.value ?? [])
}

export function pinText({ kind, signup, body, attachments }: DiscussionMessage): string {
  if (kind === 'SIGNUP' && signup) return signup.title
  const words = body?.replaceAll(/\s+/g, ' ').trim()
  return words || (attachments?.length ? '[图片 / 视频]' : '[消息]')
}
