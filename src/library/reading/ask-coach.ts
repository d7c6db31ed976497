import { openView } from '@/lib/navigation'
import { trackEvent } from '@/lib/telemetry'
import { bookPositionOf, partLabelText, type ReaderBook, type ReaderPart } from './book'
import type { ReadingPosition } from './useProgress'

/** Opens the coach to ask him about a part or a passage of a book */

const track = () => trackEvent('ai_shelf_action', { action: 'ask_coach', surface: 'reader' })

export function askAboutPart(book: ReaderBook, part: ReaderPart) {
  track()
  openView('coach', { chapter: bookPositionOf(part, book) })
}

/** Asks about a paragraph that the coach has quoted */
export const relevanceQuestion = (title: string): string => `${title}这一段，和我现在的训练有什么关系？`

/** Asks about words that the runner selected */
export const quoteQuestion = (label: string, words: string): string =>
  `结合我当前的配速带和近期训练，展开讲讲${label}里这段话：「${words}」`

const LONGEST_QUOTE = 160
export function askAboutQuote(book: ReaderBook, part: ReaderPart, quote: string, at: ReadingPosition) {
  track()
  const words = quote.trim().slice(0, LONGEST_QUOTE)
  openView('coach', {
    chapter: bookPositionOf(part, book, at.part === part.index ? at.anchor : null),
    question: quoteQuestion(partLabelText(part, book), words),
  })
}
