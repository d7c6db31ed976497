/*
 * Checks how a choice of sources becomes changes to the desk, and which key a library book gets.
 * The first test calls pure functions with made-up sources and entries. The second answers the
 * request for the books itself, so that the loading code runs as it is.
 */
import { expect, test } from 'vitest'
import { watchRequests } from '../../../tests/support/requests.ts'
import type { ConversationSource } from '@/lib/api/coach'
import { bookKeyOf } from '@/library/book-key'
import { chosenSourcesOf, deskChangesFor, loadDeskBooks, type SourcePickerEntry } from './source-picker'

const onDesk = (id: number, bookKey: string, chapterIndex: number | null = null) =>
  ({ id, sourceKind: 'LIBRARY', bookKey, uploadId: null, markId: null, chapterIndex }) as ConversationSource
const entry = (identity: string, source: SourcePickerEntry['source']) =>
  ({ identity, source }) as SourcePickerEntry

/**
 * There is no entry for the book 'gone', which shows that patching a source on the desk doesn't
 * need one.
 */
const entries = [
  entry('LIBRARY:a', { sourceKind: 'LIBRARY', bookKey: 'a' }),
  entry('LIBRARY:b', { sourceKind: 'LIBRARY', bookKey: 'b' }),
  entry('MARK:7', { sourceKind: 'MARK', markId: 7 }),
]

test('only changes to the desk are sent, and a book that was on it twice is removed completely', () => {
  // Ids 1 and 2 share the key `LIBRARY:a`, because a key leaves out the chapter.
  const sources = [onDesk(1, 'a'), onDesk(2, 'a', 3), onDesk(3, 'gone', 1)]
  const as = (chosen: [string, number | null][]) =>
    deskChangesFor(sources, new Map(chosen), entries, 'STRICT_BOOK')
  const nothing = { scope: 'STRICT_BOOK', toRemove: [], toPatch: [], toAdd: [] }
  // For the doubled book both sides keep the later chapter, 3, so an untouched choice changes
  // nothing.
  expect(deskChangesFor(sources, chosenSourcesOf(sources), entries, 'STRICT_BOOK')).toEqual(nothing)
  expect(
    as([
      ['LIBRARY:gone', null],
      ['LIBRARY:b', 2],
      ['MARK:7', null],
    ]),
  ).toEqual({
    scope: 'STRICT_BOOK',
    toRemove: [1, 2],
    toPatch: [{ sourceId: 3, chapterIndex: null }],
    toAdd: [
      { sourceKind: 'LIBRARY', bookKey: 'b', chapterIndex: 2, enabled: true },
      { sourceKind: 'MARK', markId: 7, enabled: true },
    ],
  })
})

test('a library book is put on the desk under the key that the service gives it, else under the digest of its title', async () => {
  const books = [{ title: '先跑慢', bookKey: 'slow' }, { title: '组与组之间' }]
  watchRequests(() => Response.json({ code: 200, data: { books, total: 2 } }))
  const { data } = await loadDeskBooks()
  expect(data.map(({ source }) => source.bookKey)).toEqual(['slow', await bookKeyOf('组与组之间')])
})
