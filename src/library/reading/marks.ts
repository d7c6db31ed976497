import type { ReadingMark } from '@/lib/api/reading'

/** Finds marks and quotes in a text, and cuts the text into runs that can be rendered */

export interface MarkedRun {
  text: string
  highlight: boolean
  bold: boolean
  /** The index of the mark that explains it; −1 for none */
  explain: number
  /** Its offset in the text from `plainTextOf` */
  from: number
  /** The quote of a reader's thought that covers it; empty if there is none */
  shared: string
}

const oneSpace = (text: string) => text.replaceAll('\r', '').replaceAll(/[ \t\u00A0\u3000]+/g, ' ')

export const normalizeQuote = (value: string | null | undefined): string =>
  oneSpace(value ?? '')
    .replaceAll(/ *\n\s*/g, '\n')
    .trim()

/** The whole text, with single spaces; all offsets refer to it. */
export const plainTextOf = (paragraphs: readonly string[]) =>
  paragraphs.map((paragraph) => oneSpace(paragraph).trim()).join('\n')

interface Span {
  from: number
  to: number
}

/** The first occurrence of the quote */
function spanOf(text: string, quote: string): Span | null {
  const sought = normalizeQuote(quote)
  const from = sought ? text.indexOf(sought) : -1
  return from < 0 ? null : { from, to: from + sought.length }
}

const overlap = (one: Span, other: Span) => one.from < other.to && one.to > other.from

/** The runs of each paragraph */
export function buildMarkedRuns(
  paragraphs: readonly string[],
  marks: readonly ReadingMark[],
  sharedQuotes: readonly string[],
): MarkedRun[][] {
  const text = plainTextOf(paragraphs)
  const highlight = new Uint8Array(text.length)
  const bold = new Uint8Array(text.length)
  const explain = new Int32Array(text.length).fill(-1)
  const shared = new Int32Array(text.length).fill(-1)
  const takeFree = (indexes: Int32Array, { from, to }: Span, index: number) => {
    for (let at = from; at < to; at++) if (indexes[at]! < 0) indexes[at] = index
  }

  sharedQuotes.forEach((quote, index) => {
    const span = spanOf(text, quote)
    if (span) takeFree(shared, span, index)
  })
  marks.forEach(({ kind, quote }, index) => {
    const span = spanOf(text, quote)
    if (!span) return
    if (kind === 'EXPLAIN') takeFree(explain, span, index)
    else (kind === 'BOLD' ? bold : highlight).fill(1, span.from, span.to)
  })

  const isAlike = (a: number, b: number) =>
    highlight[a] === highlight[b] &&
    bold[a] === bold[b] &&
    explain[a] === explain[b] &&
    shared[a] === shared[b]
  let start = 0
  return text.split('\n').map((paragraph) => {
    const runs: MarkedRun[] = []
    const end = start + paragraph.length
    for (let from = start, at = start + 1; from < end; at++) {
      if (at < end && isAlike(from, at)) continue
      runs.push({
        text: text.slice(from, at),
        highlight: Boolean(highlight[from]),
        bold: Boolean(bold[from]),
        explain: explain[from]!,
        from,
        shared: normalizeQuote(sharedQuotes[shared[from]!]),
      })
      from = at
    }
    start = end + 1
    return runs
  })
}

/** Highlights and bold marks that overlap the range; explanations are left out */
export function marksOverlapping(
  paragraphs: readonly string[],
  marks: readonly ReadingMark[],
  from: number,
  to: number,
): ReadingMark[] {
  const text = plainTextOf(paragraphs)
  return marks.filter(({ kind, quote }) => {
    const span = kind === 'EXPLAIN' ? null : spanOf(text, quote)
    return span !== null && overlap(span, { from, to })
  })
}

/** Highlights and bold marks that overlap the quote */
export function marksOverlappingQuote(
  paragraphs: readonly string[],
  marks: readonly ReadingMark[],
  quote: string,
) {
  const span = spanOf(plainTextOf(paragraphs), quote)
  return span ? marksOverlapping(paragraphs, marks, span.from, span.to) : []
}

/** The first of the shared quotes that overlaps `quote` */
export function sharedQuoteAt(paragraphs: readonly string[], sharedQuotes: readonly string[], quote: string) {
  const text = plainTextOf(paragraphs)
  const span = spanOf(text, quote)
  return (
    span &&
    sharedQuotes.find((shared) => {
      const other = spanOf(text, shared)
      return other !== null && overlap(span, other)
    })
  )
}
