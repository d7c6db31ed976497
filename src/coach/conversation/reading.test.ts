/*
 * Runs changes of a conversation's sources through the cache functions and reads the outcome back
 * from the cached conversation.
 */
import { expect, test } from 'vitest'
import type { ConversationRecord } from '@/lib/api/coach'
import { cachedConversation, cacheNewConversation, cacheSourceRemoval, cacheSources } from './reading'

test('on the reading desk a changed source keeps its position, and one that is added again isn’t listed twice', async () => {
  cacheNewConversation({ id: 7 } as ConversationRecord)
  const source = (id: number, chapterIndex: number | null = null) => ({
    id,
    sourceKind: 'LIBRARY',
    chapterIndex,
  })
  const desk = () => cachedConversation(7)!.sources.map(({ id, chapterIndex }) => [id, chapterIndex])
  await cacheSources(7, [source(1), source(2), source(3)])
  await cacheSources(7, source(2, 4), 2)
  expect(desk()).toEqual([
    [1, null],
    [2, 4],
    [3, null],
  ])
  // Without a changed id, source 1 is taken out and put last, which gives 2, 3, 1; the removal
  // then leaves 2, 1.
  await cacheSources(7, source(1))
  await cacheSourceRemoval(7, source(3), 3)
  expect(desk()).toEqual([
    [2, 4],
    [1, null],
  ])
})
