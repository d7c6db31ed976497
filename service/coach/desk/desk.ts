/*
 * Puts library books, uploaded books and the runner's marks on a conversation's desk in one common
 * shape, and describes them for the client. A request is first resolved to a source or an error
 * code; addToDesk then gives the source an id and pushes it onto the array it was handed. Each
 * source carries its own isThere, so whether it can still be read is asked at the time of use, not
 * when it was added.
 */
import type { ConversationSource, NewConversationSource, SourceChange } from '../../../src/lib/api/coach.ts'
import { isWholeNumber } from '../../../src/lib/checks.ts'
import { bookWithKey, type Book } from '../../library/books.ts'
import { ownMarksOf } from '../../library/my-marks.ts'
import { uploadAsBook, uploadFor } from '../../library/own/uploads.ts'
import { readerOf } from '../../teams/reader.ts'
import { worldPart, type World } from '../../world.ts'

/** The books and passages on a conversation's desk, which the coach can quote */

export interface DeskSource {
  id: number
  book: Book
  /**
   * Set for library books only; null for marks and uploads.
   */
  bookKey: string | null
  /** From 0; null for the whole book, or for a mark in its guide */
  chapter: number | null
  mark: { id: number; quote: string; note: string | null } | null
  /** Set if the book was uploaded */
  upload: { id: number; format: string; isShared: boolean } | null
  /** False once the book was deleted, or is no longer shared with the runner */
  isThere: () => boolean
  enabled: boolean
}

const MAX = 5

const ids = worldPart('desk-sources', () => ({ next: 1 }))

/** An uploaded book, if the runner may read it */
function findUpload(world: World, userId: number, id: number) {
  // Kept as a function so that isThere can repeat the lookup later, with the reader's rights as
  // they are then.
  const find = () => uploadFor(world, readerOf(world, userId), id)
  const upload = find()
  if (!upload) return null
  // The text after the last dot: plan.epub gives EPUB, and a name without a dot is used whole. The
  // pattern also matches an empty ending, so exec never returns null here.
  const format = /[^.]*$/.exec(upload.fileName)![0].toUpperCase()
  return {
    upload,
    fields: {
      upload: { id: upload.id, format, isShared: upload.teamIds.length > 0 },
      isThere: () => find() !== undefined,
    },
  }
}

const hasChapter = ({ chapters }: Book, index: unknown): index is number =>
  isWholeNumber(index, 0, chapters.length - 1)

async function found(
  world: World,
  userId: number,
  { sourceKind, bookKey = '', markId, uploadId, chapterIndex = null }: NewConversationSource,
): Promise<Omit<DeskSource, 'id' | 'enabled'> | string> {
  // Values for a source that can't disappear. They are spread first in each result below, so the
  // fields of an upload replace them.
  const always = { mark: null, upload: null, isThere: () => true }
  if (sourceKind === 'MARK') {
    const mark = (await ownMarksOf(world, userId)).find(({ id }) => id === markId)
    if (!mark) return 'mark-not-found'
    const { book, chapter, uploadId: id } = mark
    // A mark in a library book has no upload id; spreading null then adds nothing and the defaults
    // stay.
    const fields = id === null ? null : findUpload(world, userId, id)?.fields
    return { ...always, book, bookKey: null, chapter, mark, ...fields }
  }
  if (sourceKind === 'UPLOAD') {
    const found = findUpload(world, userId, Number(uploadId))
    if (!found) return 'upload-not-found'
    // The upload must be READY before it is turned into a book, whose chapters the next step
    // counts.
    if (found.upload.status !== 'READY') return 'upload-not-ready'
    const book = uploadAsBook(found.upload)
    const chapter = hasChapter(book, chapterIndex) ? chapterIndex : null
    return { ...always, book, bookKey: null, chapter, ...found.fields }
  }
  const book = await bookWithKey(bookKey)
  if (!book) return 'book-not-in-library'
  // A chapter that the book doesn't have is no error: the source becomes the whole book.
  return { ...always, book, bookKey, chapter: hasChapter(book, chapterIndex) ? chapterIndex : null }
}

/** Returns an error code, or null if the source was added. */
export async function addToDesk(
  world: World,
  { userId, desk }: { userId: number; desk: DeskSource[] },
  wanted: NewConversationSource,
): Promise<string | null> {
  // Checked before the lookup, so a full desk answers with this code even if the wanted source
  // doesn't exist.
  if (desk.length >= MAX) return 'too-many-sources'
  const source = await found(world, userId, wanted)
  if (typeof source === 'string') return source
  desk.push({ id: ids(world).next++, enabled: wanted.enabled !== false, ...source })
  return null
}

export function changeSource(source: DeskSource, change: SourceChange) {
  // Only true enables; any other value disables. Chapter changes are read just when enabled is
  // absent.
  if ('enabled' in change) source.enabled = change.enabled === true
  else source.chapter = hasChapter(source.book, change.chapterIndex) ? change.chapterIndex : null
}

// ---- Records for the client ----

export function sourceRecordOf({
  id,
  book,
  bookKey,
  chapter,
  mark,
  upload,
  isThere,
  enabled,
}: DeskSource): ConversationSource {
  const chapterTitle = chapter === null ? null : book.chapters[chapter]!.title
  // The kind is derived: a mark stays MARK even if its book was uploaded, and then also has an
  // uploadId, a format and a privacy label. Calling isThere here makes available current for each
  // record, while the privacy label shows the sharing found when the source was added.
  return {
    id,
    sourceKind: mark ? 'MARK' : upload ? 'UPLOAD' : 'LIBRARY',
    bookKey,
    uploadId: upload?.id ?? null,
    markId: mark?.id ?? null,
    chapterIndex: chapter,
    chapterCount: mark ? null : book.chapters.length,
    enabled,
    title: mark ? '划线' : book.title,
    author: mark ? null : book.byline,
    chapterTitle,
    format: upload?.format ?? null,
    privacyLabel: upload && (upload.isShared ? '跑团共享' : '仅自己可见'),
    quote: mark?.quote ?? null,
    note: mark?.note ?? null,
    fromLabel: mark && `${book.title} · ${chapterTitle ?? '导读'}`,
    chapters: null,
    tags: null,
    domains: book.domains,
    available: isThere(),
  }
}
