import type { BookAskRecord } from '../../../src/lib/api/library.ts'
import type { CitationKey } from '../../../src/lib/api/reading.ts'
import type { MessageSource } from '../../../src/lib/api/coach.ts'
import type { World } from '../../world.ts'
import { conversationsOf } from './conversations.ts'
import { citedPassage, type Passage } from '../desk/passages.ts'

/** Tells the library which books the coach has quoted, and in which answers. */

function citationsOf(world: World, userId: number) {
  return conversationsOf(world, userId).flatMap(({ id, messages }) =>
    messages.flatMap((message, place) => {
      const question = messages
        .slice(0, place)
        .filter(({ role }) => role === 'USER')
        .at(-1)?.content
      const use = { conversationId: id, messageId: message.id, question, answeredAt: message.createdAt }
      return (message.sources ?? []).map((source) => ({ source, use }))
    }),
  )
}

/** How often the coach has quoted each book to this runner, by title */
export function citationCounts(world: World, userId: number): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { source } of citationsOf(world, userId)) {
    counts.set(source.title, (counts.get(source.title) ?? 0) + 1)
  }
  return counts
}

/** The passage that an answer cites; null if it can't be looked up */
export function passageOfCitation(
  world: World,
  userId: number,
  { conversationId, messageId, cite }: Partial<CitationKey>,
): Passage | null {
  const conversation = conversationsOf(world, userId).find(({ id }) => id === Number(conversationId))
  const message = conversation?.messages.find(({ id }) => id === messageId)
  const source = message?.sources?.find((one) => one.cite === cite)
  return source ? citedPassage(source) : null
}

const keyOf = ({ title, locator }: MessageSource) => `${title}|${locator}`

/** What the coach quoted from this book, and in which answers */
export function bookQuestionsOf(world: World, userId: number, title: string): BookAskRecord[] {
  const records = new Map<string, BookAskRecord>()
  for (const { source, use } of citationsOf(world, userId)) {
    if (source.title !== title) continue
    const key = keyOf(source)
    const passage = citedPassage(source)
    const record = records.get(key) ?? {
      chapter: (passage?.chapter ?? 1) - 1,
      digest: passage?.text ?? '',
      key,
      cite: source.cite,
      uses: [],
    }
    record.uses.push(use)
    records.set(key, record)
  }
  return [...records.values()]
}
