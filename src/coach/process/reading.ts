import { sourceDisplayTitle } from '@/lib/source-titles'
import type { ReadingEvent } from '../conversation/reading-event'

/** The books that the coach reads for an answer, and what he finds in them */

export const READING_GUIDE_LABEL = 'AI 导读'

type SourceRead = Extract<ReadingEvent, { kind: 'source.read' }>

export interface ReadingBook extends Pick<
  SourceRead,
  'bookKey' | 'title' | 'chapterIndex' | 'chapterTitle' | 'summary'
> {
  sourceKind: SourceRead['sourceKind']
  /** Characters that were read; null if unknown, or if the book is pending, skipped or only searched */
  chars: number | null
  state: 'pending' | 'reading' | 'read' | 'skipped'
  /** Passages found; null until a search has counted them */
  hits: number | null
  /** The search found nothing in it. */
  abstained: boolean
  skipReason: string | null
}

export interface ReadingProgress {
  /** In the order in which the coach took them up; a book with several chapters is listed several times. */
  books: readonly ReadingBook[]
  phase: 'idle' | 'reading' | 'retrieving' | 'done'
  /** Passages that the last search has found */
  totalHits: number | null
}

const markRead = (book: ReadingBook) => {
  if (book.state !== 'skipped') book.state = 'read'
}

function takeResult(books: ReadingBook[], event: Extract<ReadingEvent, { kind: 'retrieval.result' }>) {
  for (const { title, bookKey, hits } of event.books) {
    let book = books.find(
      (known) =>
        known.sourceKind !== 'UPLOAD' &&
        known.sourceKind !== 'MARK' &&
        (bookKey && known.bookKey ? known.bookKey === bookKey : known.title === title),
    )
    if (!book) {
      book = { ...NEW_BOOK, sourceKind: 'LIBRARY', title: title || null, bookKey }
      books.push(book)
    }
    book.hits = hits
    markRead(book)
  }
  for (const title of event.abstainedBooks) {
    const book = books.find((known) => known.title === title && known.chars === null)
    if (!book) continue
    Object.assign(book, { abstained: true, hits: book.hits ?? 0 })
    markRead(book)
  }
  for (const book of books) if (book.state === 'reading') book.state = 'read'
}

const NEW_BOOK: ReadingBook = {
  sourceKind: null,
  bookKey: null,
  title: null,
  chapterIndex: null,
  chapterTitle: null,
  summary: null,
  chars: null,
  state: 'pending',
  hits: null,
  abstained: false,
  skipReason: null,
}
const STATES = { read: 'read', scoped: 'pending', skipped: 'skipped' } as const

export function buildReadingProgress(events: readonly ReadingEvent[]): ReadingProgress {
  const books: ReadingBook[] = []
  let phase: ReadingProgress['phase'] = 'idle'
  let totalHits: number | null = null
  for (const event of events) {
    if (event.kind === 'source.read') {
      const { sourceKind, bookKey, title, chapterIndex, chapterTitle, summary, status } = event
      books.push({
        ...NEW_BOOK,
        sourceKind,
        bookKey,
        title,
        chapterIndex,
        chapterTitle,
        summary,
        chars: status === 'read' ? event.chars : null,
        state: STATES[status],
        skipReason: status === 'skipped' ? event.reason : null,
      })
      if (phase === 'idle') phase = 'reading'
    } else if (event.kind === 'retrieval.start') {
      for (const book of books) {
        const isSearched = book.chars === null && book.sourceKind === 'LIBRARY' && book.chapterIndex === null
        if (book.state === 'pending' && isSearched) book.state = 'reading'
      }
      phase = 'retrieving'
    } else {
      totalHits = event.hits
      takeResult(books, event)
      phase = 'done'
    }
  }
  const isWaiting = books.some(({ state }) => state === 'pending')
  if (phase === 'reading' && !isWaiting) phase = 'done'
  return { books, phase, totalHits }
}

// ---- In words ----

/** The same for all chapters of a book, if its key or title is known */
const identityOf = ({ bookKey, title }: ReadingBook, index: number) =>
  bookKey ? `k:${bookKey}` : title ? `t:${title}` : `i:${index}`
const identitiesOf = (books: readonly ReadingBook[]) => [...new Set(books.map(identityOf))]

export const wasBookRead = ({ state, abstained }: ReadingBook) => state === 'read' && !abstained

/** 一本书 if the title isn't known */
export const bookName = (title: string | null) => (title && sourceDisplayTitle(title)) || '一本书'
const bookTitleText = (title: string | null) => (title ? `《${bookName(title)}》` : '一本书')

/** With non-breaking spaces, so that it is never broken across lines */
export const chapterText = (index: number | null) => (index === null ? '' : `第\u00a0${index}\u00a0章`)

const SKIP_REASONS: Record<string, string> = {
  'book-removed': '这本书已经不在了',
  'no-permission': '没有权限读',
  'not-ready': '还没处理好',
  'mark-denied': '这段划线读不了',
  'budget-exhausted': '这一轮读不下了',
  'chapter-unavailable': '这一章取不到',
  empty: '里面没有内容',
}
export const bookSkipReasonText = (reason: string | null) => SKIP_REASONS[reason ?? ''] ?? '取不到'

const guideOf = ({ title, chapterIndex }: ReadingBook) =>
  `${bookTitleText(title)}${chapterText(chapterIndex)}的 ${READING_GUIDE_LABEL}`

function doneHeadline(books: readonly ReadingBook[]): string {
  const read = books.filter(wasBookRead)
  const count = identitiesOf(read).length
  const only = count === 1 && read[0]!.title
  return `翻了${only ? bookTitleText(only) : ` ${count} 本书`}的 ${READING_GUIDE_LABEL}`
}

function hitsSummary(books: readonly ReadingBook[], hits: number): string {
  const isSeveral = identitiesOf(books.filter(wasBookRead)).length > 1
  return `${isSeveral ? '共' : ''}命中 ${hits} 段`
}

export interface StepWords {
  title: string
  summary: string | null
}

/** `searched` is the number of books that the coach searches; null if he searches none. */
export function readingWords(
  { books, phase, totalHits }: ReadingProgress,
  searched: number | null,
): StepWords {
  const identities = identitiesOf(books)
  const positionText = (book: ReadingBook) =>
    `第 ${identities.indexOf(identityOf(book, books.indexOf(book))) + 1}/${identities.length} 本`
  const open = books.filter(({ state }) => state === 'reading')
  if (open.length === 1) {
    return {
      title: `在读${guideOf(open[0]!)}`,
      summary: identities.length > 1 ? positionText(open[0]!) : null,
    }
  }
  // Several books at once, or books whose titles aren't known before the search has ended
  if (open.length || (!books.length && searched)) {
    return {
      title: `在 ${searched || open.length} 本书的 ${READING_GUIDE_LABEL}里找相关的段落`,
      summary: null,
    }
  }
  if (phase === 'done' && totalHits !== null) {
    return { title: doneHeadline(books), summary: hitsSummary(books, totalHits) }
  }
  const read = books.filter(({ state }) => state === 'read')
  const last = read.at(-1)
  if (!last) return { title: `书桌上挂了 ${identities.length} 本书`, summary: null }
  if (identities.length === 1) return { title: `读了${guideOf(last)}`, summary: null }
  return {
    title: `读了 ${identitiesOf(read).length} 本书的 ${READING_GUIDE_LABEL}`,
    summary: `最后是${positionText(last)}${chapterText(last.chapterIndex)}`,
  }
}

/** The chapter that the coach opened last, while he goes on reading: 翻到《…》第 3 章的 AI 导读 · 第 2/3 本 */
export function chapterBeingReadText({ books, phase }: ReadingProgress): string | null {
  const last = books.filter(({ state, chapterIndex }) => state === 'read' && chapterIndex !== null).at(-1)
  if (phase !== 'reading' || !last) return null
  const identities = identitiesOf(books)
  const position = identities.indexOf(identityOf(last, books.indexOf(last))) + 1
  return `翻到${guideOf(last)}${identities.length > 1 ? ` · 第 ${position}/${identities.length} 本` : ''}`
}

export interface ReadBookSummary {
  name: string
  hits: number | null
}

/** The books that the coach has read, each once, with the number of passages found in it */
export function readBooksSummary(books: readonly ReadingBook[]): ReadBookSummary[] {
  const found = new Map<string, ReadBookSummary>()
  for (const [index, book] of books.entries()) {
    if (!wasBookRead(book)) continue
    const known = found.get(identityOf(book, index))
    if (!known) found.set(identityOf(book, index), { name: bookName(book.title), hits: book.hits })
    else if (book.hits !== null) known.hits = (known.hits ?? 0) + book.hits
  }
  return [...found.values()]
}
