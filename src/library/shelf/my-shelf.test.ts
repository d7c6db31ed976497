/*
 * Checks how the shelf merges library books, quoted books and uploads into rows, and which book
 * the runner is offered to continue. The helpers build minimal records, and each case overrides
 * only the fields that it is about.
 */
import { expect, test } from 'vitest'
import type { CitationShelfBook, LibraryBookSummary } from '@/lib/api/library'
import { bookToContinue, SHELF_FILTERS, shelfRows } from './my-shelf'

const own = (title: string, added: boolean | null = true): LibraryBookSummary => ({
  title,
  sourceType: '书籍',
  chapterCount: 4,
  byline: '沈知远',
  added,
})
const quoted = (title: string, known: Partial<CitationShelfBook> = {}): CitationShelfBook => ({
  title,
  sourceType: '书籍',
  library: 'READY',
  citeCount: 2,
  ...known,
})
const readOn = (readAt: string, percent: number) => ({ progress: { readAt, percent, chapter: 1 } })

test('a book that the coach quoted and the runner added has a single row, but an upload with the same title has its own', () => {
  // Upload 7 is in the list of uploads, so its row shows the author from there. Upload 8 isn't,
  // and its row is built from the shelf entry alone. 减量 is quoted twice: the later entry, which is
  // ready, replaces the earlier one.
  const rows = shelfRows(
    [own('先跑慢'), own('组与组之间', null)],
    [
      quoted('先跑慢'),
      quoted('减量', { library: 'WRITING' }),
      quoted('减量'),
      quoted('先跑慢', { uploadId: 7, citeCount: 0, ...readOn('2026-03-02T08:00:00Z', 40) }),
      quoted('没列出的', { uploadId: 8, citeCount: 0 }),
    ],
    [{ id: 7, title: '先跑慢', author: '周遥', status: 'READY', mine: true, teams: [] }],
  )
  expect(rows.map(({ title, facts, citeCount, isReady }) => [title, facts, citeCount, isReady])).toEqual([
    ['先跑慢', '书籍 · 4 章解析 · 沈知远', 2, true],
    ['组与组之间', '书籍 · 4 章解析 · 沈知远', 0, true],
    ['减量', '书籍 · 还没读', 2, true],
    // An upload with the same title is another book.
    ['先跑慢', '周遥 · 读到 40%', 0, true],
    ['没列出的', '还没读', 0, true],
  ])
  // All five rows; two with citations, 先跑慢 and 减量; one saved, since 组与组之间 has `added` null; and
  // the two uploads.
  expect(SHELF_FILTERS.map(({ holds }) => rows.filter(holds).length)).toEqual([5, 2, 1, 2])
})

test('the runner continues the unfinished book that they read last; if the shelf has none, the one in the library that they read furthest', () => {
  const books = [
    quoted('昨天', readOn('2026-03-02T08:00:00Z', 40)),
    quoted('上周', readOn('2026-02-25T08:00:00+08:00', 80)),
    quoted('读完了', readOn('2026-03-03T08:00:00Z', 99)),
    quoted('还在写', { ...readOn('2026-03-04T08:00:00Z', 10), library: 'WRITING' }),
    quoted('没翻开'),
  ]
  // 还在写 and 读完了 were read later, but the first isn't ready and the second counts as finished at 99
  // percent. That leaves 昨天 ahead of 上周.
  expect(bookToContinue(books)?.title).toBe('昨天')
  expect(bookToContinue(books.slice(2))).toBeNull()

  const listed = [own('新的'), { ...own('翻过'), percent: 12 }, { ...own('读了些'), percent: 37.5 }]
  const withFinished = [{ ...own('读完了'), percent: 100 }, ...listed]
  expect(bookToContinue(books, withFinished)?.title).toBe('昨天')
  // The book at 100 percent is passed over, and 37.5 beats 12.
  expect(bookToContinue([], withFinished)).toMatchObject({ title: '读了些', progress: { percent: 37.5 } })
  // Undefined means that the shelf hasn't loaded, so the library's list isn't consulted yet.
  expect(bookToContinue(undefined, withFinished)).toBeNull()
})
