/*
 * Chooses the day's books and sums up what the library holds for each group of races. Both
 * functions walk the tables from the shelves module, so results follow the order of those tables,
 * and a type or zone without books is left out. Picking uses no chance of its own: the same books,
 * topics and seed give the same picks.
 */
import type { LibraryBookSummary, LibraryHotTopic } from '@/lib/api/library'
import {
  bookDomainShortName,
  bookEventZones,
  bookTitleOf,
  groupBooksByDomain,
  LIBRARY_EVENT_ZONES,
  LIBRARY_SOURCE_SHELVES,
  type EventZoneKey,
} from './shelves'

export interface DailyPick {
  book: LibraryBookSummary
  /**
   * Null if the book was picked by the seed alone, without a question that it answers.
   */
  topic: LibraryHotTopic | null
  reason: string
}

const TOPICS_CONSIDERED = 8

/** Picks a book, a paper and an article by `seed`, if possible ones that answer frequent questions */
export function pickDailyBooks(
  books: readonly LibraryBookSummary[],
  topics: readonly LibraryHotTopic[],
  seed: number,
): DailyPick[] {
  const byTitle = new Map(books.map((book) => [book.title, book]))
  const taken = new Set<string>()
  return LIBRARY_SOURCE_SHELVES.flatMap(({ type, unit }, index) => {
    const isFree = (book: LibraryBookSummary | undefined) =>
      book !== undefined && book.sourceType === type && !taken.has(book.title)
    // A book that answers two of these questions is in the list twice, each time with its own
    // reason, and so gets two chances.
    const answering = topics.slice(0, TOPICS_CONSIDERED).flatMap((topic) =>
      topic.titles
        .map((title) => byTitle.get(title))
        .filter(isFree)
        .map((book): DailyPick => {
          const reason = `跑者问了 ${topic.questionCount} 次「${topic.question}」，这${unit}讲到了`
          return { book: book!, topic, reason }
        }),
    )
    const others = books.filter(isFree)
    // With no free book the remainder is NaN, which finds nothing, so `other` is undefined. The
    // same holds for `answering` below, and `??` then moves on to this book.
    const other = others[(seed + 7 * index) % others.length]
    const pick =
      answering[(seed + index) % answering.length] ??
      (other && { book: other, topic: null, reason: other.summary || bookTitleOf(other.title) })
    // Keeps a title that is listed under two types from being picked for both.
    if (pick) taken.add(pick.book.title)
    return pick ?? []
  })
}

export interface EventProjectSummary {
  key: EventZoneKey
  name: string
  total: number
  /** 书 12 · 论文 3 */
  parts: string
  /** Only `general` has any. */
  domains: string[]
}

const DOMAINS_SHOWN = 5

export const summarizeEventProjects = (books: readonly LibraryBookSummary[]): EventProjectSummary[] =>
  LIBRARY_EVENT_ZONES.flatMap(({ key, name }) => {
    const own = books.filter((book) => bookEventZones(book).includes(key))
    if (!own.length) return []
    const counts = LIBRARY_SOURCE_SHELVES.map(({ type, short }) => ({
      short,
      count: own.filter(({ sourceType }) => sourceType === type).length,
    }))
    // For the other zones the empty list yields no groups, and so no domains.
    const domains = groupBooksByDomain(key === 'general' ? own : []).filter(
      ({ domain }) => domain !== 'other',
    )
    return {
      key,
      name,
      total: own.length,
      parts: counts.flatMap(({ short, count }) => (count ? `${short} ${count}` : [])).join(' · '),
      domains: domains.slice(0, DOMAINS_SHOWN).map(({ domain }) => bookDomainShortName(domain!)),
    }
  })
