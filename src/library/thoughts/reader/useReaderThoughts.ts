/*
 * Reads the thoughts on the open book and narrows them by `target`, which tells one text of the
 * book from another. From there they are either placed in paragraphs or opened as a list, while
 * everything shared goes through `shareOf`, which fills in the book and the part. `title` and
 * `upload` are taken when the function is called, so another book needs another call.
 */
import type { InjectionKey } from 'vue'
import type { ReadingMark } from '@/lib/api/reading'
import type { LibraryThought, ThoughtTextKind } from '@/lib/api/thoughts'
import { trackEvent } from '@/lib/telemetry'
import { uploadAnalysisMarkTarget, uploadOverviewMarkTarget } from '../../own/reading/targets'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { reflowParagraphs } from '../../reading/paragraphs'
import { openLibraryPassage, openLibraryShare } from '../open'
import { groupThoughtsByParagraph, isSameQuote } from '../places'
import { bookRefOf, useBookThoughts } from '../reads'
import type { LibraryShareTarget } from '../share'

/**
 * Readers' thoughts on the open book, placed in its text, and ways to share new ones. An uploaded book has its original
 * text, and others written by AI; `textKind` says which text is meant.
 */
export function useReaderThoughts({ title, upload }: ReaderBook) {
  const from = upload
    ? ({ source: 'UPLOAD', uploadId: upload.id, uploadTeams: upload.teams } as const)
    : ({ source: 'LIBRARY' } as const)
  const { thoughts, teammatesReading } = useBookThoughts(() => bookRefOf({ ...from, title }))

  // An upload's overview and analyses have targets of their own; a library part keeps its one
  // target whatever `textKind` says. An analysis belongs to a chapter, so its part must have one.
  function targetOf({ target, chapter }: ReaderPart, textKind: ThoughtTextKind) {
    if (!upload || textKind === 'original') return target
    return textKind === 'overview'
      ? uploadOverviewMarkTarget(upload.id)
      : uploadAnalysisMarkTarget(upload.id, chapter!)
  }
  const within = (part: ReaderPart, textKind: ThoughtTextKind) =>
    thoughts.value.filter(({ target }) => target === targetOf(part, textKind))

  // The order of the spreads matters: an overview replaces the part's chapter with none, and
  // `more` comes last so that callers can override anything before it. `part` is set for uploads
  // alone.
  const shareOf = (
    { chapter, title: chapterTitle }: ReaderPart,
    textKind: ThoughtTextKind,
    more: Partial<LibraryShareTarget> = {},
  ): LibraryShareTarget => ({
    ...from,
    anchor: 'PASSAGE',
    title,
    chapter,
    chapterTitle,
    ...(upload && { part: textKind }),
    ...(textKind === 'overview' && { chapter: null, chapterTitle: 'AI 导读' }),
    surface: 'reader',
    ...more,
  })

  function open(
    part: ReaderPart,
    those: readonly LibraryThought[],
    { label = '这一段的想法', textKind = 'original' as ThoughtTextKind } = {},
  ) {
    // Without this, `every` below would be true for an empty list and take it for thoughts on a
    // chapter.
    if (!those.length) return
    // One thought on a passage is enough to make this a passage, and a new thought then takes the
    // first quote found among those shown. If all are on the chapter, it goes to the chapter
    // without a quote.
    const isOnChapter = those.every(({ anchor }) => anchor === 'CHAPTER')
    openLibraryPassage({
      label,
      thoughtIds: those.map(({ id }) => id),
      share: shareOf(part, textKind, {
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
    // The paragraph numbers in the result count reflowed paragraphs, so they fit the text only if
    // it is shown with the same reflow.
    placedIn: (part: ReaderPart, text: string, textKind: ThoughtTextKind = 'original') =>
      groupThoughtsByParagraph(reflowParagraphs(text), within(part, textKind)),
    open,
    // Both quotes are normalized before they are compared, so the marked words needn't equal the
    // stored ones letter for letter.
    openQuote: (part: ReaderPart, quote: string, textKind: ThoughtTextKind = 'original') =>
      open(
        part,
        within(part, textKind).filter((thought) => isSameQuote(thought.quote, quote)),
        { textKind },
      ),
    share: (part: ReaderPart, quote: string, textKind: ThoughtTextKind = 'original') =>
      openLibraryShare(shareOf(part, textKind, { quote })),
    shareExplanation: (
      part: ReaderPart,
      { quote, note }: ReadingMark,
      textKind: ThoughtTextKind = 'original',
    ) =>
      openLibraryShare(
        shareOf(part, textKind, { anchor: 'EXPLAIN', quote, explanation: note, surface: 'explain' }),
      ),
    shareChapter: (part: ReaderPart) =>
      openLibraryShare(shareOf(part, 'original', { anchor: 'CHAPTER', surface: 'part_end' })),
  }
}
export type ReaderThoughts = ReturnType<typeof useReaderThoughts>
/**
 * The key for Vue's provide and inject; its type gives injecting components the methods above.
 */
export const READER_THOUGHTS: InjectionKey<ReaderThoughts> = Symbol('reader-thoughts')
