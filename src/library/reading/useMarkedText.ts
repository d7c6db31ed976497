import { computed } from 'vue'
import type { ReadingMark } from '@/lib/api/reading'
import {
  buildMarkedRuns,
  marksOverlapping,
  marksOverlappingQuote,
  plainTextOf,
  sharedQuoteAt,
  type MarkedRun,
} from './marks'
import { lookOf, reflowParagraphs, type ParagraphLook } from './paragraphs'

export interface MarkedParagraph extends Pick<ParagraphLook, 'as' | 'page'> {
  runs: readonly MarkedRun[]
  /** The offset of its first rendered character in the whole text */
  from: number
}

/** Cuts off the beginning that isn't rendered, such as `## ` */
function withoutStart(run: MarkedRun, from: number): MarkedRun[] {
  const hidden = Math.max(0, from - run.from)
  return hidden < run.text.length ? [{ ...run, text: run.text.slice(hidden), from: run.from + hidden }] : []
}

/** The paragraphs of a text, cut wherever a mark or a shared passage begins or ends */
export function useMarkedText(
  digest: () => string,
  marks: () => readonly ReadingMark[],
  /** Passages on which readers have shared thoughts */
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
    /** Highlights and bold marks that overlap the quote */
    marksOver: (quote: string) => marksOverlappingQuote(paragraphs.value, marks(), quote),
    marksOn: ({ from, text }: MarkedRun) =>
      marksOverlapping(paragraphs.value, marks(), from, from + text.length),
    /** The passage with readers' thoughts that overlaps the quote; empty if there is none */
    sharedAt: (quote: string) => sharedQuoteAt(paragraphs.value, sharedQuotes(), quote) ?? '',
  }
}
