import type { LibraryThought } from '@/lib/api/thoughts'
import { normalizeQuote, plainTextOf } from '../reading/marks'

/** Finds the paragraphs that thoughts are about */

export interface PlacedThoughts {
  /** By the index of the paragraph in which their passage begins */
  byParagraph: ReadonlyMap<number, readonly LibraryThought[]>
  /** Thoughts without a passage in this text */
  rest: readonly LibraryThought[]
  /** The passages found in this text, as `normalizeQuote` returns them, each once */
  quotes: readonly string[]
}

const isOnPassage = ({ anchor }: LibraryThought) => anchor === 'PASSAGE' || anchor === 'EXPLAIN'

export function groupThoughtsByParagraph(
  paragraphs: readonly string[],
  thoughts: readonly LibraryThought[],
): PlacedThoughts {
  const text = plainTextOf(paragraphs)
  const byParagraph = new Map<number, LibraryThought[]>()
  const rest: LibraryThought[] = []
  const quotes = new Set<string>()
  for (const thought of thoughts) {
    const quote = isOnPassage(thought) ? normalizeQuote(thought.quote) : ''
    const at = quote ? text.indexOf(quote) : -1
    if (at < 0) {
      rest.push(thought)
      continue
    }
    const paragraph = text.slice(0, at).split('\n').length - 1
    byParagraph.set(paragraph, [...(byParagraph.get(paragraph) ?? []), thought])
    quotes.add(quote)
  }
  return { byParagraph, rest, quotes: [...quotes] }
}

export const isSameQuote = (one: string | null | undefined, other: string) =>
  normalizeQuote(one) === normalizeQuote(other)
