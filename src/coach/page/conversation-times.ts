import { toDateKey, zonedTimeOfDay, type DateKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'
import { isConversationToday, type ConversationHead } from '../conversation/records'

/** 18:30 for a conversation that was begun today, 3/7 for an older one; 未开始 if it isn't known when it was begun */
export function conversationTimeLabel(
  head: Pick<ConversationHead, 'firstUserAt' | 'createdAt'>,
  today: DateKey,
): string {
  const begun = head.firstUserAt || head.createdAt
  if (!begun) return '未开始'
  return isConversationToday(head, today)
    ? zonedTimeOfDay(begun).slice(0, 5)
    : slashDateWithYear(toDateKey(begun))
}
