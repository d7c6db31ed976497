import type { ReadingMark } from '@/lib/api/reading'

/** Where marks and quotes stand in a text, and how it is cut into pieces to draw. */

export interface MarkedRun {
  text: string
  highlight: boolean
  bold: boolean
  /** Which of the marks explains it; −1 for none */
  explain: number
  /** Where it begins in the whole text */
  from: number
  /** The words of a reader's thought that cover it */
  shared: string
}

const oneSpace = (text: string) => text.replaceAll('\r', '').replaceAll(/[ \t\u00A0\u3000]+/g, ' ')

export const normalizeQuote = (value: string | null | undefined): string =>
  oneSpace(value ?? '')
    .replaceAll(/ *\n\s*/g, '\n')
    .trim()

/** Where `from` counts */
export const plainTextOf = (paragraphs: readonly string[]) =>
  paragraphs.map((paragraph) => oneSpace(paragraph).trim()).join('\n')

interface Span {
  from: number
  to: number
}

/** The first place where the words stand */
function spanOf(text: string, quote: string): Span | null {
  const sought = normalizeQuote(quote)
  const from = sought ? text.indexOf(sought) : -1
  return from < 0 ? null : { from, to: from + sought.length }
}

const overlap = (one: Span, other: Span) => one.from < other.to && one.to > other.from

/** One list for each paragraph; each place of the text is looked at once, however many marks there are. */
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
  const takeFree = (places: Int32Array, { from, to }: Span, index: number) => {
    for (let at = from; at < to; at++) if (places[at]! < 0) places[at] = index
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

/** What was marked there by hand */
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

/** Those over the words themselves */
export function marksOver(paragraphs: readonly string[], marks: readonly ReadingMark[], quote: string) {
  const span = spanOf(plainTextOf(paragraphs), quote)
  return span ? marksOverlapping(paragraphs, marks, span.from, span.to) : []
}

/** The first of the shared quotes that meets the words */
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
