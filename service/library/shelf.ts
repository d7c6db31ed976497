/*
 * Keeps, for each runner in a world, the added titles, the reading progress and the votes, and
 * turns them into the book views that the API returns. The readers and the changes go through
 * `shelfOf`, which creates an empty shelf on first use, so they share one mutable object per
 * runner. `countBookReaders` is the exception and looks without creating. Progress and added
 * titles are kept apart: a book can be begun without being on the shelf, and the other way round.
 */
import type {
  BookProgress,
  CitationShelfBook,
  LibraryBookDetail,
  LibraryBookSummary,
} from '../../src/lib/api/library.ts'
import { clamp } from '../../src/lib/checks.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { confirmedTopicsAt } from './crowd.ts'
import { bookTitled, books, summaryOf, topicsAt, type Book } from './books.ts'

/** A runner's shelf, how far they have read each book, and their votes */

interface Shelf {
  /** Titles */
  added: Set<string>
  /**
   * By title, with one entry per book: the latest place read, not a history.
   */
  progress: Map<string, BookProgress>
  /** By title and chapter */
  votes: Map<string, 1 | -1>
}

const DAY = 86_400_000

/**
 * Builds the sample shelves. `shelfOf` and the functions that change a shelf write into this same
 * map, so they rely on getting it back on the next call for the world.
 */
const shelves = worldPart('bookshelves', (world) => {
  // Times are counted back from the world's clock, not the system's, so a reading 19 days ago
  // stays 19 days old whatever time the world is set to.
  const read = (chapter: number, percent: number, daysAgo: number): BookProgress => ({
    chapter,
    anchor: '3',
    percent,
    readAt: new Date(world.now().getTime() - daysAgo * DAY).toISOString(),
  })
  const runnerShelf: Shelf = {
    added: new Set(['停下来那几周', '三十二公里以后']),
    progress: new Map([
      ['先跑慢', read(4, 100, 19)],
      ['三十二公里以后', read(2, 34, 1)],
    ]),
    votes: new Map(),
  }
  /** Another runner's shelf, so that these books have more readers */
  const begun = (...titles: string[]): Shelf => ({
    added: new Set(),
    progress: new Map(titles.map((title, place) => [title, read(1, 30, place + 1)])),
    votes: new Map(),
  })
  // With these shelves, 三十二公里以后 has four current readers (one at 34 percent, three at 30), while
  // 先跑慢 has two, because the runner has finished it.
  return new Map<number, Shelf>([
    [sampleId.runner, runnerShelf],
    [sampleId.captain, begun('三十二公里以后', '减量两周，能快多少')],
    [sampleId.member, begun('先跑慢', '三十二公里以后')],
    [sampleId.ouyang, begun('口袋里的胶', '三十二公里以后')],
    [sampleId.suxiaobei, begun('先跑慢', '第一次进田径场')],
  ])
})

/**
 * Callers may change the returned shelf directly: a new one is put into the map before it is
 * returned, so nothing has to be saved afterwards.
 */
export function shelfOf(world: World, userId: number): Shelf {
  const all = shelves(world)
  if (!all.has(userId)) all.set(userId, { added: new Set(), progress: new Map(), votes: new Map() })
  return all.get(userId)!
}

/** How many of `userIds` have begun the book, but not finished it */
export function countBookReaders(world: World, userIds: Iterable<number>, title: string): number {
  // Reads the map directly, so that counting doesn't create shelves. No shelf or no progress
  // counts as 0 percent and drops out, as does 100. An id that occurs twice in `userIds` is
  // counted twice.
  const percents = [...userIds].map((userId) => shelves(world).get(userId)?.progress.get(title)?.percent ?? 0)
  return percents.filter((percent) => percent > 0 && percent < 100).length
}

// ---- Books, as one runner sees them ----

export function summaryFor(world: World, userId: number, book: Book): LibraryBookSummary {
  // `percent` is null for a book not begun, but a saved 0 stays 0. `added` is true or null, never
  // false.
  const { added, progress } = shelfOf(world, userId)
  return {
    ...summaryOf(book),
    percent: progress.get(book.title)?.percent ?? null,
    added: added.has(book.title) || null,
  }
}

/**
 * Chapter 0 must stay distinct from the overview, hence `??` and not `||`: chapter 0 of 先跑慢 gives
 * "先跑慢|0", and null gives "先跑慢|overview".
 */
const voteKey = (title: string, chapter: number | null) => `${title}|${chapter ?? 'overview'}`

export function detailFor(world: World, userId: number, book: Book): LibraryBookDetail {
  const { added, progress, votes } = shelfOf(world, userId)
  const { title, chapters } = book
  // The count and the events are taken out of the summary, so the spread below doesn't pass them
  // on; the detail lists the chapters themselves.
  const { chapterCount: _, events: __, ...summary } = summaryOf(book)
  return {
    ...summary,
    overview: book.overview,
    myVote: votes.get(voteKey(title, null)) ?? null,
    confirmed: confirmedTopicsAt(world, book, null),
    added: added.has(title) || null,
    progress: progress.get(title) ?? null,
    chapters: chapters.map((chapter, index) => ({
      index,
      title: chapter.title,
      summary: chapter.summary,
      chars: chapter.text.length,
      myVote: votes.get(voteKey(title, index)) ?? null,
      topics: topicsAt(book, index),
      confirmed: confirmedTopicsAt(world, book, index),
    })),
  }
}

// ---- Changes ----

export function setOnShelf(world: World, userId: number, title: string, isOn: boolean) {
  // A Set keeps the order of insertion, so deleting first moves a title that is added again to the
  // end.
  const { added } = shelfOf(world, userId)
  added.delete(title)
  if (isOn) added.add(title)
}

/**
 * Replaces the earlier entry, so progress can also go down when a runner turns back.
 */
export function saveProgress(
  world: World,
  userId: number,
  title: string,
  { chapter, anchor, percent }: Omit<BookProgress, 'readAt'>,
) {
  // Rounding comes before clamping: 99.6 is stored as 100, which counts as finished in
  // `countBookReaders`, and 104 is stored as 100 too.
  shelfOf(world, userId).progress.set(title, {
    chapter,
    anchor,
    percent: clamp(Math.round(percent), 0, 100),
    readAt: world.now().toISOString(),
  })
}

export function voteOnBook(
  world: World,
  userId: number,
  title: string,
  chapter: number | null,
  value: 1 | 0 | -1,
) {
  const { votes } = shelfOf(world, userId)
  // 0 withdraws the vote. It is never stored, so a missing key is the one sign of no vote, which
  // `detailFor` returns as null.
  if (value) votes.set(voteKey(title, chapter), value)
  else votes.delete(voteKey(title, chapter))
}

// ---- The training bookshelf: what the coach cited, what was added, what was begun ----

/** `cited`: how often the coach has quoted each book, by title */
export function trainingShelf(
  world: World,
  userId: number,
  cited: ReadonlyMap<string, number>,
): CitationShelfBook[] {
  // The result follows the order of `books`, and a cited title that isn't among them is left out.
  // Here `added` is a plain boolean, not true or null.
  const { added, progress } = shelfOf(world, userId)
  return books
    .filter(({ title }) => cited.has(title) || added.has(title) || progress.has(title))
    .map(({ title, sourceType, summary }) => ({
      title,
      sourceType,
      summary,
      library: 'READY',
      progress: progress.get(title) ?? null,
      citeCount: cited.get(title) ?? 0,
      added: added.has(title),
    }))
}

/**
 * The type is tested first, so that `bookTitled` is called with strings alone. Callers can use it
 * to narrow an unknown value.
 */
export const isInLibrary = (title: unknown): title is string =>
  typeof title === 'string' && Boolean(bookTitled(title))
