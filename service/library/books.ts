import type {
  LibraryBookSummary,
  LibraryHotTopic,
  LibrarySourceType,
  LibraryTopicCard,
} from '../../src/lib/api/library.ts'
import { bookKeyOf } from '../../src/library/book-key.ts'
import shelf from './data/books.json'
import { leaves } from './data/leaves.json'
import { topics as hotQuestions } from './data/passages.json'
import { terms, topics as cards } from './data/terms.json'

/** The library's books, the same for everybody */

export interface Chapter {
  title: string
  summary: string
  text: string
}

export interface Book {
  /** `intervals`; for an uploaded book `upload-7` */
  id: string
  title: string
  byline: string
  sourceLine: string
  sourceType: LibrarySourceType
  domains: string[]
  events: string[]
  summary: string
  overview: string
  chapters: Chapter[]
}

const files = import.meta.glob<string>('./data/chapters/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** The text in a chapter's file, without the front matter */
const textOf = (id: string, number: number) =>
  files[`./data/chapters/${id}-${number}.md`]!.replace(/^---[^]*?\n---\n/, '').trim()

/** Books, then papers and articles, which have one chapter each */
export const books: Book[] = [...shelf.books, ...leaves].map((book) => ({
  ...book,
  sourceType: book.sourceType as LibrarySourceType,
  overview: `${book.overview}\n\n${shelf.note}`,
  chapters: book.chapters.map(({ title, summary }, index) => ({
    title,
    summary,
    text: textOf(book.id, index + 1),
  })),
}))

export const bookTitled = (title: string) => books.find((book) => book.title === title)

const byKey = Promise.all(books.map(async (book) => [await bookKeyOf(book.title), book] as const)).then(
  (entries) => new Map(entries),
)
/** By the key that the client calculates from a book's title */
export const bookWithKey = async (key: string) => (await byKey).get(key)

/** `place` is a book and its chapter, counted from 1: intervals/2 */
export function chapterAt(place: string) {
  const [id, number] = place.split('/')
  const book = books.find((one) => one.id === id)
  const index = Number(number) - 1
  const chapter = book?.chapters[index]
  if (!book || !chapter) throw new Error(`The library has no chapter ${place}`)
  return { book, index, chapter }
}

// ---- Search ----

const bare = (text: string) => text.replaceAll(/\s+/g, '').toLowerCase()

/**
 * The titles of chapters whose title contains the text, or that explain the term which beginners mean by it. Empty if
 * only the book itself matches, null if nothing does.
 */
export function matchingChapters(book: Book, text: string): string[] | null {
  const sought = bare(text)
  const explaining = termForPhrase(text)?.chapters ?? []
  const chapters = book.chapters
    .map(({ title }) => title)
    .filter((title, index) => bare(title).includes(sought) || explaining.includes(`${book.id}/${index + 1}`))
  const isFound =
    chapters.length || [book.title, book.byline, book.summary].some((one) => bare(one).includes(sought))
  return isFound ? chapters : null
}

export const summaryOf = (book: Book): LibraryBookSummary => {
  const { title, byline, sourceLine, sourceType, summary, domains, events } = book
  return {
    title,
    byline,
    sourceLine,
    sourceType,
    summary,
    domains,
    events,
    chapterCount: book.chapters.length,
  }
}

/** Finds a term by a word that beginners type for it, but not by its own name. */
export const termForPhrase = (text: string) =>
  terms.find(
    ({ name, phrases }) => bare(name) !== bare(text) && phrases.some((one) => bare(one) === bare(text)),
  )

// ---- Topics: one question, several books ----

/** The most asked first */
export const hotTopics: LibraryHotTopic[] = hotQuestions.map(({ key, question }, index) => ({
  key,
  question,
  questionCount: 214 - 23 * index,
  titles: [...new Set(cards.find((card) => card.key === key)!.sources.map((at) => chapterAt(at).book.title))],
}))

const sourceAt = (place: string) => {
  const { book, index, chapter } = chapterAt(place)
  return { title: book.title, chapter: index, chapterTitle: chapter.title }
}
const titleOf = (id: string) => books.find((book) => book.id === id)!.title

const withTitles = ({ sides, ...dispute }: (typeof cards)[number]['disputes'][number]) => ({
  ...dispute,
  sides: sides.map(({ book, says }) => ({ title: titleOf(book), says })),
})
/** Where two books contradict each other */
export const disputes = cards.flatMap((card) => card.disputes.map(withTitles))

export function topicCard(key: string): LibraryTopicCard | null {
  const card = cards.find((one) => one.key === key)
  if (card) {
    const own = card.disputes.map(withTitles)
    return { body: card.body.join('\n'), disputes: own, sources: card.sources.map(sourceAt) }
  }
  const term = terms.find((one) => one.key === key)
  return term ? { body: term.explanation, disputes: [], sources: term.chapters.map(sourceAt) } : null
}

/** The question of a topic, or the name of a term */
export const questionOf = (key: string): string =>
  hotTopics.find((topic) => topic.key === key)?.question ?? terms.find((term) => term.key === key)?.name ?? ''

/** The topics whose card names this chapter as a source */
export const topicsAt = (book: Book, index: number) =>
  hotTopics
    .filter(({ key }) => cards.find((card) => card.key === key)!.sources.includes(`${book.id}/${index + 1}`))
    .map(({ key, question }) => ({ key, question }))
