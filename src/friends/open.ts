import { shallowRef } from 'vue'
import { openView } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'
import { defineMessageOutbox } from '@/talk/sending/talks'

/** Opens the list of friends, or the chat with one person, from any room. */

/** What somebody said in a team's discussion, to be answered in private */
export interface TeamQuote {
  teamDiscussionMessageId: number
  preview: string
  authorName: string
  teamName: string
}
/** Waits until the chat with `userId` opens */
export const pendingQuote = shallowRef<(TeamQuote & { userId: number }) | null>(null)
/** Leads back to where the chat was opened. Without it, closing the chat leads to the list of friends. */
let wayBack: { userId: number; go: () => void } | null = null
onAccountChange(() => {
  pendingQuote.value = wayBack = null
})

export function openChat(userId: number, quote?: TeamQuote | null, back?: () => void) {
  pendingQuote.value = quote ? { ...quote, userId } : null
  wayBack = back ? { userId, go: back } : null
  openView('groups', { focus: `friends/${userId}` })
}
export const openFriends = () => openView('groups', { focus: 'friends' })
export function closeChat(userId: number | null) {
  const back = wayBack?.userId === userId ? wayBack?.go : undefined
  wayBack = null
  ;(back ?? openFriends)()
}

export const directMessageOutbox = defineMessageOutbox(
  'direct-message',
  async () => (await import('./chat/delivery')).delivery,
)
