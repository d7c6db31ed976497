import type { InjectionKey } from 'vue'
import type { ReadingMark } from '@/lib/api/reading'
import type { LibraryThought, ThoughtPart } from '@/lib/api/thoughts'
import { trackEvent } from '@/lib/telemetry'
import { analysisTarget, overviewTarget } from '../../own/reading/targets'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { reflowParagraphs } from '../../reading/paragraphs'
import { openLibraryPassage, openLibraryShare } from '../open'
import { groupThoughtsByParagraph, isSameQuote } from '../places'
import { bookOf, useBookThoughts } from '../reads'
import type { LibraryShareTarget } from '../share'

/**
 * What others think of the open book, where it belongs in the text, and the ways to say something oneself. Around the
 * words of a runner's own book stand two texts of the coach: `read` tells which one is meant.
 */
export function useReaderThoughts({ title, own }: ReaderBook) {
  const from = own
    ? ({ source: 'UPLOAD', uploadId: own.id, uploadTeams: own.teams } as const)
    : ({ source: 'LIBRARY' } as const)
  const { thoughts, teammatesReading } = useBookThoughts(() => bookOf({ ...from, title }))

  function targetOf({ target, chapter }: ReaderPart, read: ThoughtPart) {
    if (!own || read === 'original') return target
    return read === 'overview' ? overviewTarget(own.id) : analysisTarget(own.id, chapter!)
  }
  const within = (part: ReaderPart, read: ThoughtPart) =>
    thoughts.value.filter(({ target }) => target === targetOf(part, read))

  const shareOf = (
    { chapter, title: chapterTitle }: ReaderPart,
    read: ThoughtPart,
    more: Partial<LibraryShareTarget> = {},
  ): LibraryShareTarget => ({
    ...from,
    anchor: 'PASSAGE',
    title,
    chapter,
    chapterTitle,
    ...(own && { part: read }),
    ...(read === 'overview' && { chapter: null, chapterTitle: 'AI 导读' }),
    surface: 'reader',
    ...more,
  })

  function open(
    part: ReaderPart,
    those: readonly LibraryThought[],
    { label = '这一段的想法', read = 'original' as ThoughtPart } = {},
  ) {
    if (!those.length) return
    const isOnChapter = those.every(({ anchor }) => anchor === 'CHAPTER')
    openLibraryPassage({
      label,
      thoughtIds: those.map(({ id }) => id),
      share: shareOf(part, read, {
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
    placedIn: (part: ReaderPart, text: string, read: ThoughtPart = 'original') =>
      groupThoughtsByParagraph(reflowParagraphs(text), within(part, read)),
    open,
    openQuote: (part: ReaderPart, quote: string, read: ThoughtPart = 'original') =>
      open(
        part,
        within(part, read).filter((thought) => isSameQuote(thought.quote, quote)),
        { read },
      ),
    share: (part: ReaderPart, quote: string, read: ThoughtPart = 'original') =>
      openLibraryShare(shareOf(part, read, { quote })),
    shareExplanation: (part: ReaderPart, { quote, note }: ReadingMark, read: ThoughtPart = 'original') =>
      openLibraryShare(
        shareOf(part, read, { anchor: 'EXPLAIN', quote, explanation: note, surface: 'explain' }),
      ),
    shareChapter: (part: ReaderPart) =>
      openLibraryShare(shareOf(part, 'original', { anchor: 'CHAPTER', surface: 'part_end' })),
  }
}
export type ReaderThoughts = ReturnType<typeof useReaderThoughts>
export const READER_THOUGHTS: InjectionKey<ReaderThoughts> = Symbol('reader-thoughts')
