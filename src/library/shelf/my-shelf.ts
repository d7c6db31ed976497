import type { CitationShelfBook, LibraryBookSummary } from '@/lib/api/library'
import type { UploadedBook } from '@/lib/api/library-uploads'
import {
  isBegun,
  isFinished,
  libraryReadyState,
  shelfItemStatusText,
  sortBegunFirst,
} from '../reading/progress'
import { bookFacts } from '../books/facts'

/** The runner's shelf: books that they added or began, those that the coach quoted, and uploads */

export interface ShelfRow {
  key: string
  title: string
  sourceType: string
  facts: string
  summary?: string | null
  /** The library's record; null for uploads, and for books that only the training bookshelf has */
  book: LibraryBookSummary | null
  /** Null if the book isn't an upload */
  uploadId: number | null
  citeCount: number
  isSaved: boolean
  isReady: boolean
}

const UPLOAD_STATES = { READY: '已整理', PROCESSING: '正在整理目录', FAILED: '读取失败' }

function uploadRow(
  { id, title, author, status, chapterCount }: UploadedBook,
  shelved: CitationShelfBook | undefined,
): ShelfRow {
  const chapters = status === 'READY' && chapterCount ? `${chapterCount} 章` : UPLOAD_STATES[status]
  const state = shelved?.progress ? shelfItemStatusText(shelved) : chapters
  return {
    key: `upload ${id}`,
    title,
    sourceType: '我上传的',
    facts: [author, state].filter(Boolean).join(' · '),
    summary: shelved?.summary,
    book: null,
    uploadId: id,
    citeCount: shelved?.citeCount ?? 0,
    isSaved: Boolean(shelved?.added),
    isReady: status === 'READY',
  }
}

/** A book that only the training bookshelf has */
const quotedRow = (entry: CitationShelfBook): ShelfRow => ({
  key: entry.title,
  title: entry.title,
  sourceType: entry.sourceType,
  facts: [entry.sourceType, shelfItemStatusText(entry)].filter(Boolean).join(' · '),
  summary: entry.summary,
  book: null,
  uploadId: null,
  citeCount: entry.citeCount,
  isSaved: Boolean(entry.added),
  isReady: libraryReadyState(entry.library) === 'ready',
})

export function shelfRows(
  own: readonly LibraryBookSummary[],
  shelved: readonly CitationShelfBook[],
  uploads: readonly UploadedBook[] = [],
): ShelfRow[] {
  const quoted = shelved.filter(({ uploadId }) => !uploadId)
  const byTitle = new Map(quoted.map((entry) => [entry.title, entry]))
  const titles = new Set(own.map(({ title }) => title))
  /** Uploads that are missing in `uploads`, perhaps because that list hasn't loaded */
  const unlisted = shelved.filter(({ uploadId }) => uploadId && !uploads.some(({ id }) => id === uploadId))
  return [
    ...own.map((book) => ({
      key: book.title,
      title: book.title,
      sourceType: book.sourceType,
      facts: bookFacts(book),
      summary: book.summary,
      book,
      uploadId: null,
      citeCount: byTitle.get(book.title)?.citeCount ?? 0,
      isSaved: Boolean(book.added),
      isReady: true,
    })),
    ...[...byTitle.values()].filter(({ title }) => !titles.has(title)).map(quotedRow),
    ...uploads.map((upload) =>
      uploadRow(
        upload,
        shelved.find(({ uploadId }) => uploadId === upload.id),
      ),
    ),
    ...unlisted.map((entry) => ({
      ...quotedRow(entry),
      key: `upload ${entry.uploadId}`,
      sourceType: '我上传的',
      facts: shelfItemStatusText(entry),
      uploadId: entry.uploadId!,
    })),
  ]
}

export const SHELF_FILTERS = [
  { key: 'all', label: '全部', holds: () => true },
  { key: 'cited', label: '教练引用', holds: ({ citeCount }: ShelfRow) => citeCount > 0 },
  { key: 'saved', label: '我收藏的', holds: ({ isSaved }: ShelfRow) => isSaved },
  { key: 'uploads', label: '我上传的', holds: ({ uploadId }: ShelfRow) => uploadId !== null },
] as const
export type ShelfFilter = (typeof SHELF_FILTERS)[number]['key']

export interface BookToContinue extends Pick<CitationShelfBook, 'title' | 'uploadId'> {
  /** `chapter` is missing if the book comes from the library's list. */
  progress?: { percent: number; chapter?: number } | null
}

/**
 * The unfinished book that was read last; if the shelf has none, the unfinished one in `listed` that the runner has
 * read furthest. Null until the shelf has loaded, or if there is no such book.
 */
export function bookToContinue(
  shelved: readonly CitationShelfBook[] | undefined,
  listed: readonly LibraryBookSummary[] = [],
): BookToContinue | null {
  if (!shelved) return null
  const [last] = shelved
    .filter(({ library, progress }) => libraryReadyState(library) === 'ready' && progress?.readAt)
    .filter(({ progress }) => !isFinished(progress!.percent))
    .sort((a, b) => Date.parse(b.progress!.readAt) - Date.parse(a.progress!.readAt))
  if (last) return last
  const { title, percent } = sortBegunFirst(listed)[0] ?? {}
  return title && isBegun(percent) ? { title, progress: { percent: percent! } } : null
}

/** Books that can be read come first. */
export const sortReadyFirst = (books: readonly CitationShelfBook[]) => {
  const isWaiting = ({ library }: CitationShelfBook) => Number(libraryReadyState(library) !== 'ready')
  return [...books].sort((a, b) => isWaiting(a) - isWaiting(b))
}

export const shelfSourceOf = ({ uploadId, title }: Pick<CitationShelfBook, 'uploadId' | 'title'>) =>
  uploadId ? ({ kind: 'upload', id: uploadId, title } as const) : ({ kind: 'library', title } as const)
