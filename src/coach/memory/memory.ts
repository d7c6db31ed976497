/*
 * Holds what the views of the coach's memory share: cache keys, length limits, error texts and the
 * read of the facts. Both keys start with the same word, so profile news can address facts and
 * notes together.
 */
import { aiMemoryApi } from '@/lib/api/coach-memory'
import type { ErrorTexts } from '@/lib/requests/errors'
import { onNews } from '@/lib/news'
import { invalidateAfterNews, useRead } from '@/lib/requests/read'
import { toDateKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'

export const LONGEST_FACT = 160
export const LONGEST_NOTE = 200

/** All cache keys about the coach's memory begin with it. */
export const MEMORY_KEY = 'coach-memory'
export const factsKey = [MEMORY_KEY, 'facts'] as const
export const notesKey = [MEMORY_KEY, 'notes'] as const
// Runs when the module is first imported, so the subscription doesn't depend on a mounted
// component.
onNews('profile', (news) => invalidateAfterNews(news, MEMORY_KEY))

export const FACT_TEXTS: ErrorTexts = {
  'memory-fact-not-found': '这条记忆已经不在了',
  'memory-text-required': '内容不能为空',
  'memory-suggestion-not-found': '记录不存在',
}
export const NOTE_TEXTS: ErrorTexts = {
  'coach-note-not-found': '笔记不存在',
  'coach-note-text-required': '笔记不能为空',
  'coach-note-draft-not-found': '这条草稿已过期，请重新点一次「存为教练笔记」',
}

export const useFacts = (options?: { when: () => boolean; alwaysRefetch?: boolean }) =>
  useRead(factsKey, aiMemoryApi.list, options)

/** 3/7 记下 */
export function notedText(moment: string): string {
  // An empty `day` leaves just 记下, without a leading space.
  const day = toDateKey(moment)
  return `${day && `${slashDateWithYear(day)} `}记下`
}
