import type { MessageRecord, MessageSource } from '../../../src/lib/api/coach.ts'
import { bestMatchingParagraph } from '../../../src/library/reading/earlier-answers.ts'
import { lookOf, reflowParagraphs } from '../../../src/library/reading/paragraphs.ts'
import { chapterAt, type Book } from '../../library/books.ts'
import shelf from '../../library/data/passages.json'

/** Passages of books that the coach quotes */

export interface Passage {
  bookKey: string
  title: string
  sourceType: string
  /** From 1 */
  chapter: number
  chapterTitle: string
  text: string
  /** The passage describes how to do a session. */
  isPlan: boolean
}

const isUpload = (key: string) => key.startsWith('upload-')

/** The chapter's main passage if the library names one, else the paragraph most like the question, else the first */
export function passageIn(book: Book, index: number, question = ''): Passage {
  const { title, text } = book.chapters[index]!
  const core = shelf.passages.find((one) => one.book === book.id && one.chapter === index + 1)
  const paragraphs = core ? [] : reflowParagraphs(text).filter((paragraph) => lookOf(paragraph).as === 'text')
  return {
    bookKey: book.id,
    title: book.title,
    sourceType: isUpload(book.id) ? '我上传的' : book.sourceType,
    chapter: index + 1,
    chapterTitle: title,
    text: core?.text ?? paragraphs[bestMatchingParagraph(paragraphs, question)] ?? title,
    isPlan: core?.isPlan ?? false,
  }
}

/** `place` is a book and its chapter, counted from 1: intervals/2 */
export function passageAt(place: string): Passage {
  const { book, index } = chapterAt(place)
  return passageIn(book, index)
}

/** The chapter as `{book:…}` names it: intervals/2 */
export const chapterRefOf = ({ bookKey, chapter }: Passage) => `${bookKey}/${chapter}`

const locatorOf = ({ chapter, chapterTitle }: Passage) => `第 ${chapter} 章 ${chapterTitle}`
const citeOf = (passage: Passage) => `《${passage.title}》，${locatorOf(passage)}`

/** The citation in the coach's answer; the client turns it into a button. */
export const markerOf = (passage: Passage) => `[资料：${citeOf(passage)}]`

export const sourceOf = (passage: Passage): MessageSource => ({
  key: chapterRefOf(passage),
  cite: citeOf(passage),
  title: passage.title,
  locator: locatorOf(passage),
  sourceType: passage.sourceType,
  planExample: passage.isPlan,
  digest: passage.text,
  docTitle: null,
  sourceLine: null,
  libraryDelisted: null,
})

/**
 * Looks the text up if the answer stored only its source, as old answers do. Null for uploaded books, which the runner
 * may no longer be allowed to read.
 */
export const citedPassage = ({ key, digest }: Pick<MessageSource, 'key' | 'digest'>): Passage | null =>
  key && !isUpload(key) ? { ...passageAt(key), ...(digest && { text: digest }) } : null

/** The first passage from the library that the last answer cites, but doesn't quote in full */
export function lastShortenedPassage(messages: readonly MessageRecord[]): Passage | null {
  const last = messages.filter(({ role, content }) => role === 'ASSISTANT' && content).at(-1)
  const passages = (last?.sources ?? []).flatMap((source) => citedPassage(source) ?? [])
  return passages.find(({ text }) => !last!.content!.includes(text)) ?? null
}
