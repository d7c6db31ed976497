import { openView } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'
import { draftIn } from '@/talk/sending/drafts'
import { afterLeaving, type QuotedRef } from '@/talk/sending/message-draft'
import { defineMessageOutbox } from '@/talk/sending/talks'

/** Opens the list of friends, or the chat with one person, from any room. */

/** Leads back to where the chat was opened. Without it, closing the chat leads to the list of friends. */
let wayBack: { userId: number; go: () => void } | null = null
onAccountChange(() => {
  wayBack = null
})

/**
 * `replyTo` is what they said in a team's discussion, if the runner replies in private. A question to the coach that was
 * begun earlier without a word then ends, or the reply would go to him.
 */
export function openChat(userId: number, replyTo?: QuotedRef | null, back?: () => void) {
  if (replyTo) {
    const draft = draftIn('dm', userId)
    draft.value = { ...afterLeaving(draft.value), replyTo }
  }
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
