import { openPage, type BookLanding, type BookOpener, type BookSource } from '@/lib/navigation'

/** How any room opens a book to read. */
export const openBook = (
  source: BookSource,
  { from = 'shelf', landing = null }: { from?: BookOpener; landing?: BookLanding | null } = {},
) => openPage('book', { source, from, landing })
