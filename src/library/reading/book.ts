import type { BookProgress, LibraryBookDetail, LibraryTopicRef } from '@/lib/api/library'
import type { BookPlace } from '@/lib/navigation'
import { bookKeyOf, libraryMarkTarget } from '../teammate-recommendations'
import { reflowParagraphs } from './paragraphs'

/** A book as it is read: its guide, then what the coach writes on each chapter. */

export interface ReaderPart {
  /** Its place in the book */
  index: number
  title: string
  /** Null for the guide */
  chapter: number | null
  chars: number
  summary: string | null
  /** Under which its marks are kept */
  target: string
  myVote: 1 | -1 | null
  topics: readonly LibraryTopicRef[]
}

export interface ReaderBook {
  title: string
  sourceType: string
  guide: string
  parts: readonly ReaderPart[]
  progress: BookProgress | null
}

type Told = Pick<LibraryBookDetail, 'summary' | 'myVote' | 'topics'>
const toldOf = ({ summary, myVote, topics }: Told) => ({
  summary: summary || null,
  myVote: myVote ?? null,
  topics: topics ?? [],
})

export async function readerBookOf(detail: LibraryBookDetail): Promise<ReaderBook> {
  const { title, sourceType, overview, chapters, progress } = detail
  const key = await bookKeyOf(title)
  const guide: ReaderPart = {
    ...toldOf(detail),
    index: 0,
    title: '导读',
    chapter: null,
    chars: overview?.length ?? 0,
    target: libraryMarkTarget(key),
  }
  const parts = chapters.map((chapter, place) => ({
    ...toldOf(chapter),
    index: place + 1,
    title: chapter.title || `第 ${chapter.index + 1} 章`,
    chapter: chapter.index,
    chars: chapter.chars ?? 0,
    target: libraryMarkTarget(key, chapter.index),
  }))
  return { title, sourceType, guide: overview ?? '', parts: [guide, ...parts], progress: progress ?? null }
}

/** In words: 第 3 章 · 共 14 章 */
export const whereInBook = ({ chapter }: ReaderPart, { parts }: ReaderBook) =>
  chapter === null ? '导读' : `第 ${chapter + 1} 章 · 共 ${parts.length - 1} 章`

/** 《先跑慢》能说话的速度 */
export const labelOf = ({ title }: ReaderPart, book: ReaderBook) =>
  `《${book.title.replace(/^《/, '').replace(/》.*/s, '')}》${title}`

/** From where a question about a part is asked */
export const placeIn = (part: ReaderPart, book: ReaderBook, anchor: string | null = null): BookPlace => ({
  source: { kind: 'library', title: book.title },
  chapter: part.chapter,
  landing: { part: part.index, anchor },
  label: labelOf(part, book),
})

/** The part of a chapter; the guide for what no part carries */
export const partOf = ({ parts }: ReaderBook, chapter: number | null) =>
  parts.find((part) => part.chapter === chapter)?.index ?? 0

const QUOTE_START = 20
/** The paragraph in which a quote begins */
export function anchorOfQuote(text: string, quote: string): string | null {
  const start = quote.trim().split('\n')[0]!.slice(0, QUOTE_START)
  const place = reflowParagraphs(text).findIndex((paragraph) => paragraph.includes(start))
  return start && place >= 0 ? String(place) : null
}
