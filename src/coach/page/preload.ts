import { readSaved } from '@/lib/runner-storage'
import { readFirstPage } from '@/lib/requests/read'
import { CONVERSATIONS_KEY, loadConversations, readConversation } from '../conversation/reading'

/** The last open conversation is stored under this key; null stands for a new one that wasn't created yet. */
export const LAST_CHAT_KEY = 'coach.chat'

/** Reads what the page will open with, while its code is still loading. */
export async function preloadCoachPage() {
  const list = readFirstPage(CONVERSATIONS_KEY, loadConversations)
  const left = readSaved(LAST_CHAT_KEY)
  const id = left === undefined ? (await list)[0]?.id : left
  await Promise.all([list, typeof id === 'number' && readConversation(id)])
}
