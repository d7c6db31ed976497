import { computed, inject } from 'vue'
import { readingApi, type ReadingMark } from '@/lib/api/reading'
import type { ThoughtPart } from '@/lib/api/thoughts'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { READER_THOUGHTS } from '../../thoughts/reader/useReaderThoughts'

/** One text of a runner's own book: what others think of it, and what can be asked and shared there */
export function useOwnText(part: ReaderPart, book: ReaderBook, read: ThoughtPart, text: () => string) {
  const { id, teams } = book.own!
  const chapter = part.chapter!
  const asked = read === 'original' ? 'text' : read
  const readers = inject(READER_THOUGHTS)!
  const placed = computed(() => readers.placedIn(part, text(), read))
  return {
    placed,
    /** For the component that draws it */
    bound: computed(() => ({
      explainWith: (quote: string) =>
        readingApi.explainUpload(id, read === 'overview' ? null : chapter, asked, quote),
      personalExplainWith: (quote: string) => readingApi.personalExplainUpload(id, chapter, asked, quote),
      canShare: teams.length > 0,
      sharedQuotes: placed.value.quotes,
      onShare: (quote: string) => readers.share(part, quote, read),
      onShareExplain: (mark: ReadingMark) => readers.shareExplanation(part, mark, read),
      onOpenShared: (quote: string) => readers.openQuote(part, quote, read),
    })),
  }
}
