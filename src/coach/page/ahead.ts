import { readSaved } from '@/lib/runner-storage'
import { readFirstPage } from '@/lib/requests/read'
import { CONVERSATIONS, loadConversations, readConversation } from '../conversation/reading'

/** The conversation that the runner left is kept under this name; null is one that had only begun. */
export const LEFT_CHAT = 'coach.chat'

/** What the page will open with, read while the page itself is still on its way */
export async function readAhead() {
  const list = readFirstPage(CONVERSATIONS, loadConversations)
  const left = readSaved(LEFT_CHAT)
  const id = left === undefined ? (await list)[0]?.id : left
  await Promise.all([list, typeof id === 'number' && readConversation(id)])
}
