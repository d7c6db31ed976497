import { toDateKey, zonedTimeOfDay, type DateKey } from '@/lib/time'
import { slashDate } from '@/training/format'
import { isConversationToday, type ConversationHead } from '../conversation/records'

/** When a conversation was begun, as short as its row allows */
export function conversationTimeLabel(
  head: Pick<ConversationHead, 'firstUserAt' | 'createdAt'>,
  today: DateKey,
): string {
  const begun = head.firstUserAt || head.createdAt
  if (!begun) return '未开始'
  return isConversationToday(head, today) ? zonedTimeOfDay(begun).slice(0, 5) : slashDate(toDateKey(begun))
}
