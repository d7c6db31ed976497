import type { InjectionKey } from 'vue'
import type { ReadingMark } from '@/lib/api/reading'
import type { LibraryThought } from '@/lib/api/thoughts'
import { trackEvent } from '@/lib/telemetry'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { reflowParagraphs } from '../../reading/paragraphs'
import { openLibraryPassage, openLibraryShare } from '../open'
import { groupThoughtsByParagraph, isSameQuote } from '../places'
import { bookOf, useBookThoughts } from '../reads'
import type { LibraryShareTarget } from '../share'

/** What others think of the open book, where it belongs in the text, and the ways to say something oneself */
export function useReaderThoughts({ title, own }: ReaderBook) {
  const from = own
    ? ({ source: 'UPLOAD', uploadId: own.id, uploadTeams: own.teams, part: 'original' } as const)
    : ({ source: 'LIBRARY' } as const)
  const { thoughts, teammatesReading } = useBookThoughts(() => bookOf({ ...from, title }))
  const within = ({ target }: ReaderPart) => thoughts.value.filter((thought) => thought.target === target)

  const shareOf = (part: ReaderPart, more: Partial<LibraryShareTarget> = {}): LibraryShareTarget => ({
    ...from,
    anchor: 'PASSAGE',
    title,
    chapter: part.chapter,
    chapterTitle: part.title,
    surface: 'reader',
    ...more,
  })

  function open(part: ReaderPart, those: readonly LibraryThought[], label = '这一段的想法') {
    if (!those.length) return
    const isOnChapter = those.every(({ anchor }) => anchor === 'CHAPTER')
    openLibraryPassage({
      label,
      thoughtIds: those.map(({ id }) => id),
      share: shareOf(part, {
        anchor: isOnChapter ? 'CHAPTER' : 'PASSAGE',
        quote: isOnChapter ? null : those.find(({ quote }) => quote)?.quote,
        surface: 'passage',
      }),
    })
    trackEvent('library_social_action', { action: 'passage_open', surface: 'reader' })
  }

  return {
    thoughts,
    teammatesReading,
    placedIn: (part: ReaderPart, text: string) =>
      groupThoughtsByParagraph(reflowParagraphs(text), within(part)),
    open,
    openQuote: (part: ReaderPart, quote: string) =>
      open(
        part,
        within(part).filter((thought) => isSameQuote(thought.quote, quote)),
      ),
    share: (part: ReaderPart, quote: string, more: Partial<LibraryShareTarget> = {}) =>
      openLibraryShare(shareOf(part, { quote, ...more })),
    shareExplanation: (
      part: ReaderPart,
      { quote, note }: ReadingMark,
      more: Partial<LibraryShareTarget> = {},
    ) =>
      openLibraryShare(
        shareOf(part, { anchor: 'EXPLAIN', quote, explanation: note, surface: 'explain', ...more }),
      ),
    shareChapter: (part: ReaderPart) =>
      openLibraryShare(shareOf(part, { anchor: 'CHAPTER', surface: 'part_end' })),
  }
}
export type ReaderThoughts = ReturnType<typeof useReaderThoughts>
export const READER_THOUGHTS: InjectionKey<ReaderThoughts> = Symbol('reader-thoughts')
