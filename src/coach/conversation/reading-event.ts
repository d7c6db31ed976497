/*
 * Turns loosely typed data about the coach's reading into one union whose members are told apart
 * by `kind`. The event's name picks the branch and becomes `kind`, then the data passes through
 * the checks field by field. A bad field falls back to null, 0 or an empty text, while an unfit
 * name or status refuses the whole event.
 */
import type { SourceKind } from '@/lib/api/coach'
import { isAtLeastZero, knownValueOrNull, listOrEmpty, recordsIn, trimmedTextOrNull } from '@/lib/checks'

/** What the coach reads in books while he answers */
export type ReadingEvent =
  | {
      kind: 'source.read'
      sourceId: number | string | null
      sourceKind: SourceKind | null
      bookKey: string | null
      title: string | null
      chapterIndex: number | null
      chapterTitle: string | null
      chars: number | null
      summary: string | null
      /** `scoped`: the book will be searched. */
      status: 'read' | 'scoped' | 'skipped'
      reason: string | null
    }
  | { kind: 'retrieval.start'; bookCount: number }
  | {
      kind: 'retrieval.result'
      hits: number
      books: { title: string; bookKey: string | null; hits: number }[]
      /** The titles of books in which nothing was found */
      abstainedBooks: string[]
    }

/**
 * Infinity is at least zero too, hence the second check.
 */
const countOrNull = (value: unknown) => (isAtLeastZero(value) && Number.isFinite(value) ? value : null)

/** Null for an unknown `name`, and for a source without a known status */
export function normalizeReadingEvent(name: string, data: Record<string, unknown>): ReadingEvent | null {
  if (name === 'retrieval.start') return { kind: name, bookCount: countOrNull(data.bookCount) ?? 0 }
  if (name === 'retrieval.result') {
    // A book without a title stays with '' as its title, so its hits still show up; a blank
    // abstained title is dropped, as there is nothing else to keep.
    return {
      kind: name,
      hits: countOrNull(data.hits) ?? 0,
      books: recordsIn(data.books).map((book) => ({
        title: trimmedTextOrNull(book.title) ?? '',
        bookKey: trimmedTextOrNull(book.bookKey),
        hits: countOrNull(book.hits) ?? 0,
      })),
      abstainedBooks: listOrEmpty(data.abstainedBooks).flatMap((title) => trimmedTextOrNull(title) ?? []),
    }
  }
  // Read before the name is checked, so one return covers both refusals and `status` can't be null
  // below it.
  const status = knownValueOrNull(['read', 'scoped', 'skipped'], data.status)
  if (name !== 'source.read' || !status) return null
  return {
    kind: name,
    sourceId: countOrNull(data.sourceId) ?? trimmedTextOrNull(data.sourceId),
    sourceKind: knownValueOrNull(['LIBRARY', 'UPLOAD', 'MARK'], data.sourceKind),
    bookKey: trimmedTextOrNull(data.bookKey),
    title: trimmedTextOrNull(data.title),
    chapterIndex: countOrNull(data.chapterIndex),
    chapterTitle: trimmedTextOrNull(data.chapterTitle),
    chars: countOrNull(data.chars),
    summary: trimmedTextOrNull(data.summary),
    status,
    reason: trimmedTextOrNull(data.reason),
  }
}
