/**
 * A chapter of a runner's own book may be as long as the whole file. It is cut into leaves: only those near the place
 * that is read are taken apart and drawn.
 */

const LEAF_CHARS = 20_000
/** How far a leaf goes on to end with a paragraph */
const NEAR = 4000

export const leavesFor = (chars: number) => Math.max(1, Math.ceil(chars / LEAF_CHARS))

/** Where the next paragraph ends, else the next line or sentence; a text without any is cut where it stands. */
function breakAfter(text: string, place: number): number {
  if (place <= 0 || place >= text.length) return Math.min(Math.max(0, place), text.length)
  const near = text.slice(place, place + NEAR)
  for (const end of [/\n[ \t]*\n/, /\n/, /[。！？!?.]/]) {
    const at = near.search(end)
    if (at >= 0) return place + at + 1
  }
  const isPairCut = /[\uDC00-\uDFFF]/.test(text[place]!)
  return isPairCut ? place + 1 : place
}

export function cutLeaves(text: string, leaves: number): string[] {
  const starts = Array.from({ length: leaves }, (_, leaf) =>
    breakAfter(text, ((text.length * leaf) / leaves) | 0),
  )
  return starts.map((start, leaf) => text.slice(start, starts[leaf + 1] ?? text.length))
}

/** As a place is kept: the paragraph, after its leaf where there are several */
export const anchorOn = (leaf: number, anchor: string | null) =>
  leaf && anchor ? `${leaf}.${anchor}` : anchor

export function readAnchor(kept: string | null | undefined): { leaf: number; anchor: string | null } {
  const [, leaf, anchor] = /^(\d{1,6})\.(\d{1,9})$/.exec(kept ?? '') ?? []
  return leaf ? { leaf: Number(leaf), anchor: anchor! } : { leaf: 0, anchor: kept ?? null }
}

/** On which the words stand first; null where they run over a line's end and can't be found so */
export function leafOfQuote(leaves: readonly string[], quote: string): number | null {
  const words = quote.trim().split('\n')[0]!
  const found = leaves.findIndex((text) => text.includes(words))
  return found < 0 ? null : found
}
