import { sumOf } from '@/lib/checks'
import type { BookProgress, ConfirmedTopic, LibraryBookDetail, LibraryTopicRef } from '@/lib/api/library'
import type { BookLanding, BookPosition, BookSource } from '@/lib/navigation'
import { parseAnchor, storedAnchor } from '../own/reading/leaves'
import type { ReaderUpload } from '../own/reading/own-book'
import { uploadAnalysisMarkTarget, uploadOverviewMarkTarget } from '../own/reading/targets'
import { bookKeyOf, libraryMarkTarget } from '../book-key'
import { reflowParagraphs } from './paragraphs'

/**
 * A book as it is read. The parts of a library book are the coach's guide and his text on each chapter; the parts of an
 * uploaded book are its original text.
 */

export interface ReaderPart {
  /** Its index in `parts` */
  index: number
  title: string
  /** Null for the guide */
  chapter: number | null
  /** Which part of its chapter this is, from 0; only long chapters of uploaded books have several. */
  leaf: number
  chars: number
  summary: string | null
  /** The key under which marks in its text are stored */
  target: string
  myVote: 1 | -1 | null
  topics: readonly LibraryTopicRef[]
  /** Topics that readers have confirmed */
  confirmed?: readonly ConfirmedTopic[]
}

export interface ReaderBook {
  source: BookSource
  title: string
  sourceType: string
  guide: string
  parts: readonly ReaderPart[]
  progress: BookProgress | null
  /** Null for a book of the library */
  upload: ReaderUpload | null
}

type PartDetails = Pick<LibraryBookDetail, 'summary' | 'myVote' | 'topics' | 'confirmed'>
const partDetailsOf = ({ summary, myVote, topics, confirmed }: PartDetails) => ({
  summary: summary || null,
  myVote: myVote ?? null,
  topics: topics ?? [],
  confirmed: confirmed ?? [],
})

export async function readerBookOf(detail: LibraryBookDetail): Promise<ReaderBook> {
  const { title, sourceType, overview, chapters, progress } = detail
  const key = await bookKeyOf(title)
  const guide: ReaderPart = {
    ...partDetailsOf(detail),
    index: 0,
    title: '导读',
    chapter: null,
    leaf: 0,
    chars: overview?.length ?? 0,
    target: libraryMarkTarget(key),
  }
  const parts = chapters.map((chapter, index) => ({
    ...partDetailsOf(chapter),
    index: index + 1,
    title: chapter.title || `第 ${chapter.index + 1} 章`,
    chapter: chapter.index,
    leaf: 0,
    chars: chapter.chars ?? 0,
    target: libraryMarkTarget(key, chapter.index),
  }))
  return {
    source: { kind: 'library', title },
    title,
    sourceType,
    guide: overview ?? '',
    parts: [guide, ...parts],
    progress: progress ?? null,
    upload: null,
  }
}

/** The parts in the table of contents: the guide, if there is one, and the first part of each chapter */
export const chapterStartsOf = ({ parts }: ReaderBook) => parts.filter(({ leaf }) => !leaf)
const chapterCount = (book: ReaderBook) =>
  chapterStartsOf(book).filter(({ chapter }) => chapter !== null).length

/** 导读 + 4 章; for an uploaded book 共 4 章 */
export const chapterCountText = (book: ReaderBook) =>
  `${book.upload ? '共' : '导读 +'} ${chapterCount(book)} 章`

/** Every text in the book that can have marks */
export const markableTextsOf = (book: ReaderBook) =>
  chapterStartsOf(book).flatMap((part) => {
    const { upload } = book
    const { index, chapter, title, target } = part
    return [
      ...(upload?.overview && index === 0
        ? [{ part, title: 'AI 导读', target: uploadOverviewMarkTarget(upload.id) }]
        : []),
      { part, title, target },
      ...(upload && chapter !== null && upload.analyzed.includes(chapter)
        ? [{ part, title, target: uploadAnalysisMarkTarget(upload.id, chapter) }]
        : []),
    ]
  })

/** 第 3 章 · 共 14 章 */
export const chapterPositionText = ({ chapter }: ReaderPart, book: ReaderBook) =>
  chapter === null ? '导读' : `第 ${chapter + 1} 章 · 共 ${chapterCount(book)} 章`

/** 《先跑慢》能说话的速度 */
export const partLabelText = ({ title }: ReaderPart, book: ReaderBook) =>
  `《${book.title.replace(/^《/, '').replace(/》.*/s, '')}》${title}`

/** A position as it is stored. In an uploaded book, its `part` is the index of the chapter. */
export const landingAt = ({ upload }: ReaderBook, part: ReaderPart, anchor: string | null) =>
  upload ? { part: part.chapter!, anchor: storedAnchor(part.leaf, anchor) } : { part: part.index, anchor }

/**
 * The part at a stored position. If the book no longer has that part, `isKnown` is false and `index` is that of the
 * last part.
 */
export function partAtLanding({ upload, parts }: ReaderBook, { part, anchor = null }: BookLanding) {
  const stored = upload ? parseAnchor(anchor) : { leaf: 0, anchor }
  const index = upload
    ? parts.findIndex(({ chapter, leaf }) => chapter === part && leaf === stored.leaf)
    : parts.findIndex((one) => one.index === part)
  const isKnown = index >= 0
  return { index: isKnown ? index : parts.length - 1, anchor: stored.anchor, isKnown }
}

/** Characters in the chapter's later parts */
export const remainingChapterChars = ({ parts }: ReaderBook, { index, chapter }: ReaderPart) =>
  sumOf(parts.slice(index + 1).map((part) => (part.chapter === chapter ? part.chars : 0)))

export const bookPositionOf = (
  part: ReaderPart,
  book: ReaderBook,
  anchor: string | null = null,
): BookPosition => ({
  source: book.source,
  chapter: part.chapter,
  landing: landingAt(book, part, anchor),
  label: partLabelText(part, book),
})

/** The index of a chapter's first part; 0 if no part belongs to the chapter */
export const partIndexOf = ({ parts }: ReaderBook, chapter: number | null) =>
  parts.find((part) => part.chapter === chapter)?.index ?? 0

const QUOTE_START = 20
/** The index of the first paragraph with the beginning of the quote; null if there is none */
export function anchorOfQuote(text: string, quote: string): string | null {
  const start = quote.trim().split('\n')[0]!.slice(0, QUOTE_START)
  const index = reflowParagraphs(text).findIndex((paragraph) => paragraph.includes(start))
  return start && index >= 0 ? String(index) : null
}
