import type { MessageRecord, MessageSource } from '../../src/lib/api/chat.ts'
import shelf from '../library/data/passages.json'

/** The books from which the coach quotes */

export interface Passage {
  bookKey: string
  title: string
  /** From 1 */
  chapter: number
  chapterTitle: string
  text: string
}

/** `place` is a book and its chapter: intervals/2 */
export function passageAt(place: string): Passage {
  const [bookKey, chapter] = place.split('/')
  const book = shelf.books.find(({ id }) => id === bookKey)
  const passage = shelf.passages.find((one) => one.book === bookKey && one.chapter === Number(chapter))
  if (!book || !passage) throw new Error(`The coach has no passage ${place}`)
  return {
    bookKey: book.id,
    title: book.title,
    chapter: passage.chapter,
    chapterTitle: book.chapters[passage.chapter - 1]!,
    text: passage.text,
  }
}

/** As `{book:…}` names it */
export const placeOf = ({ bookKey, chapter }: Passage) => `${bookKey}/${chapter}`

const locatorOf = ({ chapter, chapterTitle }: Passage) => `第 ${chapter} 章 ${chapterTitle}`
const citeOf = (passage: Passage) => `《${passage.title}》，${locatorOf(passage)}`

/** As it stands in his answer; the client makes a button of it. */
export const markerOf = (passage: Passage) => `[资料：${citeOf(passage)}]`

export const sourceOf = (passage: Passage): MessageSource => ({
  cite: citeOf(passage),
  title: passage.title,
  locator: locatorOf(passage),
  sourceType: '书籍',
  planExample: false,
  digest: passage.text,
  docTitle: null,
  sourceLine: null,
  libraryDelisted: null,
})

export function citedPassage({ digest }: Pick<MessageSource, 'digest'>): Passage | null {
  const found = shelf.passages.find(({ text }) => text === digest)
  return found ? passageAt(`${found.book}/${found.chapter}`) : null
}

/** What the last answer quoted, unless it told all of it */
export function citedIn(messages: readonly MessageRecord[]): Passage | null {
  const last = messages.filter(({ role, content }) => role === 'ASSISTANT' && content).at(-1)
  const source = last?.sources?.find(({ digest }) => digest && !last.content!.includes(digest))
  return source ? citedPassage(source) : null
}
