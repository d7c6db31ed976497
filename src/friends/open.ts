import { shallowRef } from 'vue'
import { openView } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'
import { defineTalk } from '@/talk/sending/talks'

/** How any room leads to friends, and into the chat with one */

/** What somebody said in a team's discussion, to be answered in private */
export interface TeamQuote {
  teamDiscussionMessageId: number
  preview: string
  authorName: string
  teamName: string
}
/** It waits for the chat with whom it is meant for. */
export const heldQuote = shallowRef<(TeamQuote & { userId: number }) | null>(null)
onAccountChange(() => {
  heldQuote.value = null
})

export function openChat(userId: number, quote?: TeamQuote) {
  heldQuote.value = quote ? { ...quote, userId } : null
  openView('groups', { focus: `friends/${userId}` })
}
export const openFriends = () => openView('groups', { focus: 'friends' })

export const friendsTalk = defineTalk(
  'direct-message',
  async () => (await import('./chat/delivery')).delivery,
)
