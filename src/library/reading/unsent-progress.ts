import type { BookProgress } from '@/lib/api/library'
import { isRecord } from '@/lib/checks'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { momentMillis } from '@/lib/time'
import type { ReaderBook } from './book'

/**
 * Saves the reading position on this device, too. Otherwise a book that was read offline would reopen where the
 * connection was lost.
 */

const KEPT_DAYS = 30
const nameOf = ({ upload, title }: ReaderBook) =>
  `reading.${upload ? `own.${upload.id}` : `library.${title}`}`

export const saveUnsentProgress = (
  book: ReaderBook,
  progress: Omit<BookProgress, 'readAt'>,
  runner: number | null,
) => saveForRunner(nameOf(book), { ...progress, readAt: new Date().toISOString() }, runner, KEPT_DAYS)

export const removeUnsentProgress = (book: ReaderBook, runner: number | null) =>
  removeSaved(nameOf(book), runner)

/** If the book has been read on another device since, the position from there counts. */
export function withUnsentProgress(book: ReaderBook): ReaderBook {
  const unsent = readSaved(nameOf(book))
  if (!isRecord(unsent)) return book
  const progress = unsent as unknown as BookProgress
  const isOutdated = momentMillis(book.progress?.readAt) > momentMillis(progress.readAt)
  return isOutdated ? book : { ...book, progress }
}
