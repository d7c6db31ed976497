import type { BookAskRecord, BookAskUse } from '@/lib/api/library'
import type { CitationKey } from '@/lib/api/reading'
import { monthDayWithYearInSentence, toDateKey } from '@/lib/time'

/** Answers of the coach that quoted a book, by the paragraph that they most likely quoted */

export interface ParagraphAskGroup {
  paragraph: number
  uses: BookAskUse[]
  keys: string[]
  /** One of the citations; the runner can ask the coach about it. */
  citation?: CitationKey
}

const MIN_PAIRS = 4
const MIN_SIMILARITY = 0.08

/** All pairs of adjacent characters, without spaces and punctuation. Similar texts have many in common. */
export function characterPairsOf(text: string): ReadonlySet<string> {
  const characters = Array.from(text.replaceAll(/[\s\p{P}\p{S}]/gu, ''))
  return new Set(characters.slice(1).map((character, index) => characters[index]! + character))
}

/**
 * The index of the paragraph that is most similar to the digest; 0 if none is similar enough or the digest is very
 * short
 */
export function bestMatchingParagraph(paragraphs: readonly string[], digest: string): number {
  const sought = characterPairsOf(digest)
  if (sought.size < MIN_PAIRS) return 0
  let best = { index: 0, alike: 0 }
  paragraphs.forEach((paragraph, index) => {
    const pairs = characterPairsOf(paragraph)
    const shared = [...pairs].filter((pair) => sought.has(pair)).length
    const alike = pairs.size ? shared / Math.sqrt(pairs.size * sought.size) : 0
    if (alike > best.alike) best = { index, alike }
  })
  return best.alike < MIN_SIMILARITY ? 0 : best.index
}

const isSameUse = (one: BookAskUse, other: BookAskUse) =>
  one.messageId ? one.messageId === other.messageId : one.conversationId === other.conversationId
const timeOf = ({ answeredAt }: BookAskUse) => Date.parse(answeredAt ?? '') || 0

/** 3 月 7 日, in another year 2024 年 3 月 7 日; empty without a valid time */
export function answeredDayText({ answeredAt }: BookAskUse): string {
  const day = toDateKey(answeredAt ?? '')
  return day && monthDayWithYearInSentence(day)
}

export function groupAnswersByParagraph(
  paragraphs: readonly string[],
  records: readonly BookAskRecord[],
): ParagraphAskGroup[] {
  const groups = new Map<number, ParagraphAskGroup>()
  for (const { digest, key, cite, uses } of records) {
    const paragraph = bestMatchingParagraph(paragraphs, digest)
    const group = groups.get(paragraph) ?? { paragraph, uses: [], keys: [] }
    groups.set(paragraph, group)
    for (const use of uses) if (!group.uses.some((known) => isSameUse(use, known))) group.uses.push(use)
    if (key) group.keys.push(key)
    const [citation] = uses.flatMap(({ conversationId, messageId }) =>
      cite && messageId ? { conversationId, messageId, cite } : [],
    )
    if (citation) group.citation ??= citation
  }
  for (const { uses } of groups.values()) uses.sort((a, b) => timeOf(b) - timeOf(a))
  return [...groups.values()].sort((a, b) => a.paragraph - b.paragraph)
}

export const askedBeforeLabel = (uses: readonly BookAskUse[]) => ({
  lead: uses.length > 1 ? `你问过 ${uses.length} 次` : '你问过',
  question: uses.find(({ question }) => question)?.question ?? '这次对话',
})
