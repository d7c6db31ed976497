import { computed } from 'vue'
import type { ReadingMark } from '@/lib/api/reading'
import {
  buildMarkedRuns,
  marksOver,
  marksOverlapping,
  plainTextOf,
  sharedQuoteAt,
  type MarkedRun,
} from './marks'
import { lookOf, reflowParagraphs, type ParagraphLook } from './paragraphs'

export interface MarkedParagraph extends Pick<ParagraphLook, 'as' | 'page'> {
  runs: readonly MarkedRun[]
  /** Where its words begin in the whole text */
  from: number
}

/** What stands before the words isn't drawn. */
function withoutStart(run: MarkedRun, from: number): MarkedRun[] {
  const hidden = Math.max(0, from - run.from)
  return hidden < run.text.length ? [{ ...run, text: run.text.slice(hidden), from: run.from + hidden }] : []
}

/** A text in its paragraphs, cut wherever a mark begins or ends */
export function useMarkedText(
  digest: () => string,
  marks: () => readonly ReadingMark[],
  /** What readers have thoughts on */
  sharedQuotes: () => readonly string[],
) {
  const paragraphs = computed(() => reflowParagraphs(digest()))
  return {
    text: computed(() => plainTextOf(paragraphs.value)),
    drawn: computed(() =>
      buildMarkedRuns(paragraphs.value, marks(), sharedQuotes()).map((runs, index): MarkedParagraph => {
        const { as, prefix, page } = lookOf(paragraphs.value[index]!)
        const from = (runs[0]?.from ?? 0) + prefix.length
        return { as, from, page, runs: runs.flatMap((run) => withoutStart(run, from)) }
      }),
    ),
    /** Made by hand over these words */
    marksOver: (quote: string) => marksOver(paragraphs.value, marks(), quote),
    marksOn: ({ from, text }: MarkedRun) =>
      marksOverlapping(paragraphs.value, marks(), from, from + text.length),
    /** The words of others' thoughts that meet these */
    sharedAt: (quote: string) => sharedQuoteAt(paragraphs.value, sharedQuotes(), quote) ?? '',
  }
}
