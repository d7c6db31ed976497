/*
 * Keeps the sources on a conversation's desk: it looks up what the runner wants to add, changes
 * what lies there and turns it into records for the client. A lookup ends in a source or in an
 * error code, and only a source gets an id and is pushed onto the conversation's own array.
 * Chapter indexes from outside pass through hasChapter, which lets sourceRecordOf read the title
 * without another check.
 */
import type { ConversationSource, NewConversationSource, SourceChange } from '../../src/lib/api/chat.ts'
import { isWhole } from '../../src/lib/checks.ts'
import { bookWithKey, type Book } from '../library/books.ts'
import { ownMarksOf } from '../library/my-marks.ts'
import { worldPart, type World } from '../world.ts'
import type { Conversation } from './conversation.ts'

/** The books and passages that lie on a conversation's desk: the coach reads them before he answers. */

export interface DeskSource {
  id: number
  book: Book
  /**
   * Null for a mark, which brings its book along itself.
   */
  bookKey: string | null
  /** From 0; null for the whole book, or for its guide */
  chapter: number | null
  mark: { id: number; quote: string; note: string | null } | null
  enabled: boolean
}

const MOST = 5

const ids = worldPart('desk-sources', () => ({ next: 1 }))

/**
 * A book with 12 chapters accepts 0 to 11. The index is unknown because it comes from a request.
 */
const hasChapter = ({ chapters }: Book, index: unknown): index is number =>
  isWhole(index, 0, chapters.length - 1)

async function found(
  world: World,
  userId: number,
  { sourceKind, bookKey = '', markId, chapterIndex = null }: NewConversationSource,
): Promise<Omit<DeskSource, 'id' | 'enabled'> | string> {
  if (sourceKind === 'MARK') {
    const mark = (await ownMarksOf(world, userId)).find(({ id }) => id === markId)
    return mark ? { book: mark.book, bookKey: null, chapter: mark.chapter, mark } : 'mark-not-found'
  }
  // Nobody has a book of their own here yet.
  const book = sourceKind === 'LIBRARY' && (await bookWithKey(bookKey))
  // An upload arrives here with book set to false, without any lookup, and gets its own error
  // code.
  if (!book) return sourceKind === 'UPLOAD' ? 'upload-not-found' : 'book-not-in-library'
  return { book, bookKey, chapter: hasChapter(book, chapterIndex) ? chapterIndex : null, mark: null }
}

/** Answers why it can't lie there. */
export async function putOnDesk(
  world: World,
  { userId, desk }: Conversation,
  wanted: NewConversationSource,
): Promise<string | null> {
  if (desk.length >= MOST) return 'too-many-sources'
  const source = await found(world, userId, wanted)
  if (typeof source === 'string') return source
  // A source is enabled unless the request says false, so leaving the field out enables it.
  desk.push({ id: ids(world).next++, enabled: wanted.enabled !== false, ...source })
  return null
}

export function changeSource(source: DeskSource, change: SourceChange) {
  // A change that has enabled leaves the chapter alone, even if it also names one. Otherwise an
  // index outside the book selects the whole book.
  if ('enabled' in change) source.enabled = change.enabled === true
  else source.chapter = hasChapter(source.book, change.chapterIndex) ? change.chapterIndex : null
}

// ---- As they are sent ----

export function sourceRecordOf({
  id,
  book,
  bookKey,
  chapter,
  mark,
  enabled,
}: DeskSource): ConversationSource {
  const chapterTitle = chapter === null ? null : book.chapters[chapter]!.title
  // A mark shows its quote and a label with its book and chapter, or 导读 if it has no chapter; a
  // whole book shows its title, author and number of chapters instead.
  return {
    id,
    sourceKind: mark ? 'MARK' : 'LIBRARY',
    bookKey,
    uploadId: null,
    markId: mark?.id ?? null,
    chapterIndex: chapter,
    chapterCount: mark ? null : book.chapters.length,
    enabled,
    title: mark ? '划线' : book.title,
    author: mark ? null : book.byline,
    chapterTitle,
    format: null,
    privacyLabel: null,
    quote: mark?.quote ?? null,
    note: mark?.note ?? null,
    fromLabel: mark && `${book.title} · ${chapterTitle ?? '导读'}`,
    chapters: null,
    tags: null,
    domains: book.domains,
    available: true,
  }
}
