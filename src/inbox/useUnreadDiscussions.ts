import { computed } from 'vue'
import { useDiscussionUnread } from '@/discussion/open'
import type { KnownNames } from './names'

/** Teams whose discussion has unread messages, in the form that the inbox shows */
export function useUnreadDiscussions({ names }: KnownNames) {
  const { data } = useDiscussionUnread()
  return computed(() =>
    Object.entries(data.value?.countsByTeamId ?? {})
      .filter(([, unread]) => unread > 0)
      .map(([teamId, unread]) => {
        const id = Number(teamId)
        return { unread, team: { kind: 'team' as const, id, name: names.team(id) ?? `团队${id}` } }
      }),
  )
}
export type UnreadDiscussion = ReturnType<typeof useUnreadDiscussions>['value'][number]
