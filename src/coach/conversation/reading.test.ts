import { expect, test } from 'vitest'
import type { ConversationRecord } from '@/lib/api/coach'
import { dropSource, heldConversation, holdNew, holdSources } from './reading'

test('if the service returns a single source, a changed one keeps its position, and none is listed twice', async () => {
  holdNew({ id: 7 } as ConversationRecord)
  const source = (id: number, chapterIndex: number | null = null) => ({
    id,
    sourceKind: 'LIBRARY',
    chapterIndex,
  })
  const desk = () => heldConversation(7)!.sources.map(({ id, chapterIndex }) => [id, chapterIndex])
  await holdSources(7, [source(1), source(2), source(3)])
  await holdSources(7, source(2, 4), 2)
  expect(desk()).toEqual([
    [1, null],
    [2, 4],
    [3, null],
  ])
  await holdSources(7, source(1))
  await dropSource(7, source(3), 3)
  expect(desk()).toEqual([
    [2, 4],
    [1, null],
  ])
})
