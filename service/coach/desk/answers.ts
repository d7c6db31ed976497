import type { MessageRecord, SourceScope } from '../../../src/lib/api/coach.ts'
import type { ChatTurnRequest } from '../../../src/lib/api/coach-stream.ts'
import { characterPairsOf } from '../../../src/library/reading/earlier-answers.ts'
import { disputes } from '../../library/books.ts'
import phrases from './phrases.json'
import type { DeskSource } from './desk.ts'
import { markerOf, passageIn, type Passage } from './passages.ts'

/** What the coach answers from the books on the desk */

export interface DeskReading {
  /** The books and passages that the coach reads */
  sources: readonly DeskSource[]
  /** The coach may use nothing but the desk. */
  isStrict: boolean
  question: string
  /** What the coach can quote, without duplicates */
  passages: readonly Passage[]
}

// ---- Passages that fit the question ----

/** Words that are in many questions, and say nothing about their subject */
const EMPTY_WORDS =
  /怎么|什么|多少|多久|今天|明天|现在|最近|可以|应该|是不是|要不要|这个|那个|一个|自己|我的|跑步|训练/g
const MIN_SHARED = 2

const sharedPairs = (question: ReadonlySet<string>, text: string) =>
  [...characterPairsOf(text)].filter((pair) => question.has(pair)).length

/**
 * The marked quote, else a passage from the chapter that the runner chose, else one from the chapter most similar to the
 * question. Null if no chapter is similar enough.
 */
function passageFor({ book, chapter, mark }: DeskSource, question: string): Passage | null {
  if (mark) return { ...passageIn(book, chapter ?? 0), text: mark.quote }
  if (chapter !== null) return passageIn(book, chapter, question)
  const sought = characterPairsOf(question.replaceAll(EMPTY_WORDS, ' '))
  const candidates = book.chapters.map(({ title, summary }, index) => {
    const passage = passageIn(book, index, question)
    return { passage, shared: sharedPairs(sought, `${title} ${summary} ${passage.text}`) }
  })
  const [best] = candidates.sort((a, b) => b.shared - a.shared)
  return best && best.shared >= MIN_SHARED ? best.passage : null
}

// ---- Requests from the desk's buttons, which refer to the question before them ----

const COMPARES = /^请对照我研读书桌/
const KEEPS = /^【存为教练笔记】/
const DISTILS = /^请帮我把研读书桌/
const isAboutDesk = (question: string) => /研读书桌|书桌书源/.test(question)

/** The fields of a conversation that are used here */
interface Talk {
  desk: readonly DeskSource[]
  sourceScope: SourceScope
  messages: readonly MessageRecord[]
}

const questionBefore = ({ messages }: Talk) =>
  messages.filter(({ role, content }) => role === 'USER' && content && !isAboutDesk(content)).at(-1)
    ?.content ?? ''

/** Null if nothing on the desk can be used */
export function readDesk(
  conversation: Talk,
  { focusSourceId }: Pick<ChatTurnRequest, 'focusSourceId'>,
  asked: string,
): DeskReading | null {
  const { desk, sourceScope } = conversation
  const sources = desk
    .filter(({ isThere }) => isThere())
    .filter(({ id, enabled }) => (focusSourceId ? id === focusSourceId : enabled))
  if (!sources.length) return null
  const question = isAboutDesk(asked) ? questionBefore(conversation) : asked
  const passages = new Map<string, Passage>()
  for (const source of sources) {
    // If there is no question, a whole book is quoted from its first chapter.
    const passage = passageFor(source, question) ?? (question ? null : passageIn(source.book, 0))
    if (passage) passages.set(passage.text, passage)
  }
  return {
    sources,
    isStrict: sourceScope === 'STRICT_BOOK',
    question: asked,
    passages: [...passages.values()],
  }
}

// ---- In words ----

const filled = (text: string, values: Record<string, string | number>) =>
  text.replaceAll(/\{(\w+)\}/g, (_, name: string) => String(values[name]))

const firstSentence = (text: string) => /^[^。！？]+[。！？]?/.exec(text)?.[0] ?? text
const quoted = (passage: Passage, words = firstSentence(passage.text)) =>
  `《${passage.title}》：${words}${markerOf(passage)}`

function compared({ sources, passages }: DeskReading): string[] {
  const titles = new Set(sources.map(({ book }) => book.title))
  if (titles.size < 2) return phrases.alone
  const dispute = disputes.find(({ sides }) => sides.every(({ title }) => titles.has(title)))
  if (!dispute) return [phrases.agree, ...passages.map((passage) => quoted(passage))]
  const sides = dispute.sides.map(({ title, says }) => {
    const passage = passages.find((one) => one.title === title)
    return passage ? quoted(passage, says) : `《${title}》：${says}`
  })
  return [filled(phrases.differ, { point: dispute.point }), ...sides, dispute.note]
}

function quotesFrom({ passages }: DeskReading): string[] {
  const [only, another] = passages
  if (!only) return phrases.nothing
  const head = another
    ? filled(phrases.several, { count: passages.length })
    : filled(phrases.one, { title: only.title })
  return [head, ...passages.map((passage) => quoted(passage, another ? undefined : passage.text))]
}

/** The whole answer if it comes from the books alone, else null */
export function answerFromDesk(reading: DeskReading): string | null {
  const { question, isStrict, passages } = reading
  // A request to save a note gets a draft of the note, not an answer from the books.
  if (KEEPS.test(question)) return null
  if (COMPARES.test(question)) return compared(reading).join('\n\n')
  if (DISTILS.test(question) && passages.length) {
    const lines = passages.map(
      (passage, at) => `${at + 1}. ${firstSentence(passage.text)}${markerOf(passage)}`,
    )
    return [phrases.list, lines.join('\n')].join('\n\n')
  }
  return isStrict ? quotesFrom(reading).join('\n\n') : null
}

/** What the books add to an answer that didn't come from them */
export const additionFromDesk = ({ passages }: DeskReading): string =>
  passages.length ? `\n\n${[phrases.beside, ...passages.map((passage) => quoted(passage))].join('\n\n')}` : ''
