import { computed } from 'vue'
import { friendsApi } from '@/lib/api/friends'
import { discussionApi } from '@/lib/api/team-discussion'
import { useRead } from '@/lib/requests/read'
import type { BubbleContext } from '../context'

export const loadTurnView = () => import('@/coach/messages/ChatAiTurn.vue')

/**
 * What the coach did and said for a question in a chat. The service gives it only to the asker, because it contains
 * their own records; `isOwn` says whether there is an answer to the runner's own question.
 */
export function useOwnTurn(bubble: BubbleContext, isOwn: () => boolean) {
  const { data } = useRead(
    () => ['coach', 'chat-turn', bubble.teamId, bubble.message.id],
    async () => {
      const { teamId, message } = bubble
      const { id } = message
      const read = teamId ? discussionApi.getDiscussionAiTurn(teamId, id) : friendsApi.getAiTurn(id)
      // The text stays until the turn can be drawn.
      const [turn] = await Promise.all([read, loadTurnView()])
      return turn
    },
    { when: isOwn },
  )
  /** Null if only the text of the answer can be shown so far */
  return computed(() => {
    const hasWords = data.value?.some(
      ({ role, content, toolCalls }) => role === 'ASSISTANT' && !toolCalls?.length && content?.trim(),
    )
    return isOwn() && hasWords ? data.value! : null
  })
}
