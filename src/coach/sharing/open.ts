import type { ChatMessage } from '@/lib/api/coach'
import { definePanel } from '@/lib/panels'

/** An answer, and the conversation that it is from */
export interface SharedReply {
  conversationId: number | null
  messages: readonly ChatMessage[]
  message: ChatMessage
}

export type ShareFormat = 'image' | 'pdf'

export const replySharingPanel = definePanel<SharedReply>('reply-sharing', () => import('./ReplySharing.vue'))

/** Opens the dialog that exports an answer of the coach, or parts of it, as a picture, a PDF or text. */
export const shareReply = (reply: SharedReply) => replySharingPanel.open(reply)
