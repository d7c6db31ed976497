/*
 * Binds one text of an uploaded book to the shared reader thoughts and to the requests that
 * explain a passage. The same `textKind` goes into each call on `readers`, so that thoughts on a
 * chapter's text and on its analysis can be told apart.
 */
import { computed, inject } from 'vue'
import { readingApi, type ReadingMark } from '@/lib/api/reading'
import type { ThoughtTextKind } from '@/lib/api/thoughts'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { READER_THOUGHTS } from '../../thoughts/reader/useReaderThoughts'

/** For one text of an uploaded book: the readers' thoughts on it, and how its passages are explained and shared */
export function useUploadTextThoughts(
  part: ReaderPart,
  book: ReaderBook,
  textKind: ThoughtTextKind,
  text: () => string,
) {
  // `book` must be an uploaded one, and an ancestor must provide `READER_THOUGHTS`.
  const { id, teams } = book.upload!
  const chapter = part.chapter!
  // The explaining requests call the original text `text`; other kinds keep their name.
  const uploadText = textKind === 'original' ? 'text' : textKind
  const readers = inject(READER_THOUGHTS)!
  const placed = computed(() => readers.placedIn(part, text(), textKind))
  return {
    placed,
    /** Props and listeners for `CitationDigestReader` */
    bound: computed(() => ({
      // The overview covers the whole book, so no chapter is sent with it.
      explainWith: (quote: string) =>
        readingApi.explainUpload(id, textKind === 'overview' ? null : chapter, uploadText, quote),
      personalExplainWith: (quote: string) =>
        readingApi.personalExplainUpload(id, chapter, uploadText, quote),
      canShare: teams.length > 0,
      sharedQuotes: placed.value.quotes,
      onShare: (quote: string) => readers.share(part, quote, textKind),
      onShareExplain: (mark: ReadingMark) => readers.shareExplanation(part, mark, textKind),
      onOpenShared: (quote: string) => readers.openQuote(part, quote, textKind),
    })),
  }
}
