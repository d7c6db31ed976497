/**
 * A chapter of an uploaded book may be as long as the whole file, so it is cut into leaves, which are only rendered as
 * the runner gets near them.
 */

const LEAF_CHARS = 20_000
/** How many characters longer a leaf may get, so that it ends with a paragraph, a line or a sentence */
const NEAR = 4000

export const leafCountFor = (chars: number) => Math.max(1, Math.ceil(chars / LEAF_CHARS))

/**
 * Where the next paragraph ends, or else the next line or sentence. If none ends within `NEAR` characters, the text is
 * cut at `index`, but never within a surrogate pair.
 */
function breakAfter(text: string, index: number): number {
  if (index <= 0 || index >= text.length) return Math.min(Math.max(0, index), text.length)
  const near = text.slice(index, index + NEAR)
  for (const end of [/\n[ \t]*\n/, /\n/, /[。！？!?.]/]) {
    const at = near.search(end)
    if (at >= 0) return index + at + 1
  }
  const isPairCut = /[\uDC00-\uDFFF]/.test(text[index]!)
  return isPairCut ? index + 1 : index
}

export function cutLeaves(text: string, leaves: number): string[] {
  const starts = Array.from({ length: leaves }, (_, leaf) =>
    breakAfter(text, ((text.length * leaf) / leaves) | 0),
  )
  return starts.map((start, leaf) => text.slice(start, starts[leaf + 1] ?? text.length))
}

/** An anchor as it is stored: `3.12` is paragraph 12 on leaf 3, `12` is paragraph 12 on leaf 0 */
export const storedAnchor = (leaf: number, anchor: string | null) =>
  leaf && anchor ? `${leaf}.${anchor}` : anchor

export function parseAnchor(kept: string | null | undefined): { leaf: number; anchor: string | null } {
  const [, leaf, anchor] = /^(\d{1,6})\.(\d{1,9})$/.exec(kept ?? '') ?? []
  return leaf ? { leaf: Number(leaf), anchor: anchor! } : { leaf: 0, anchor: kept ?? null }
}

/**
 * The first leaf that contains the first line of the quote. Null if none does, for example because the file breaks the
 * line in the middle of the quote.
 */
export function leafOfQuote(leaves: readonly string[], quote: string): number | null {
  const words = quote.trim().split('\n')[0]!
  const found = leaves.findIndex((text) => text.includes(words))
  return found < 0 ? null : found
}
