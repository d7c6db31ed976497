import { normalizeQuote, plainTextOf } from '../../src/library/reading/marks.ts'
import { reflowParagraphs } from '../../src/library/reading/paragraphs.ts'
import type { Book } from './books.ts'
import { passages } from './data/passages.json'
import { terms } from './data/terms.json'

/** The coach's explanations of a passage: from the book alone, or with the runner's own training */

export interface Passage {
  book: Book
  /** From 0; null for the guide */
  chapter: number | null
  quote: string
}

/** Null if the text doesn't contain the words */
export function passageIn(book: Book, chapter: number | null, words: string): Passage | null {
  const text = chapter === null ? book.overview : book.chapters[chapter]?.text
  const quote = normalizeQuote(words)
  return quote && plainTextOf(reflowParagraphs(text ?? '')).includes(quote) ? { book, chapter, quote } : null
}

const inOneLine = ({ book, chapter }: Passage) =>
  chapter === null ? book.summary : `${book.chapters[chapter]!.summary}。`

const MAX_REASONS = 2

/**
 * Sentences of the chapter's key passage: those after the quoted ones, or the first ones if none is quoted. The guide
 * uses the passage of chapter 1.
 */
function reasonsOf({ book, chapter, quote }: Passage): string {
  const core = passages.find((one) => one.book === book.id && one.chapter === (chapter ?? 0) + 1)?.text ?? ''
  const sentences = core.match(/[^。！？]+[。！？]/g) ?? []
  const isRead = (sentence: string) => quote.includes(sentence) || sentence.includes(quote)
  const after = sentences.slice(sentences.map(isRead).lastIndexOf(true) + 1)
  return after.slice(0, MAX_REASONS).join('')
}

export function explanationOf(passage: Passage): string {
  const term = terms.find(({ name, phrases }) =>
    [name, ...phrases].some((word) => passage.quote.includes(word)),
  )
  const termText = term && `这里说的是${term.name}。${term.explanation}`
  return [termText, reasonsOf(passage), `${termText ? '记一句就够' : '放回书里看'}：${inOneLine(passage)}`]
    .filter(Boolean)
    .join('\n\n')
}

// ---- For one runner ----

/** What the coach knows of the runner; unknown values are left out. */
export interface RunnerTraining {
  /** The pace that easy runs should have */
  easyPace?: string
  /** The average pace of easy runs in the last four weeks */
  ranEasy?: string
  runsTooFast: boolean
  thresholdPace?: string
  weekKm?: string
  longKm?: string
  hardRuns?: number
  /** The next hard session: its day, and what is run */
  day?: string
  session?: string
}

const easy = ({ easyPace, ranEasy, runsTooFast }: RunnerTraining) =>
  easyPace &&
  ranEasy &&
  (runsTooFast
    ? `你的轻松跑快了。该在 ${easyPace}，最近四周平均是 ${ranEasy}，慢下来这段话才用得上。`
    : `你的轻松跑就是这么跑的。最近四周平均 ${ranEasy}，正好在该有的范围里，照旧。`)
const long = ({ longKm, weekKm }: RunnerTraining) =>
  longKm &&
  `你最近四周最长跑过 ${longKm} 公里，平均一周 ${weekKm} 公里。先按这个长度来理解这段话，别按比赛的长度。`
const hard = ({ hardRuns, thresholdPace }: RunnerTraining) =>
  hardRuns &&
  `你现在一周${hardRuns === 1 ? '一' : ` ${hardRuns} `}堂快的课${thresholdPace ? `，阈值在 ${thresholdPace}` : ''}。够了，把质量跑出来，不用再加。`

/** The part of the runner's training with which explanations of these books begin; for other books, the easy runs */
const CONCERNS: Record<string, (training: RunnerTraining) => string | number | undefined> = {
  intervals: hard,
  strength: hard,
  recovery: hard,
  masters: hard,
  marathon: long,
  fuelling: long,
}

export function personalExplanationOf(passage: Passage, training: RunnerTraining) {
  const { day, session, thresholdPace, weekKm } = training
  const own = (CONCERNS[passage.book.id] ?? easy)(training) || easy(training) || long(training)
  if (!own)
    return {
      explanation: `你的记录还不多，先照书里的做。\n\n${inOneLine(passage)}\n\n跑满四周再来看这段，我就能拿你自己的数字说了。`,
      contextSummary: null,
    }
  const ahead = day && session && `${day}有 ${session}，出门前把这段再看一遍，跑完对一下是不是这么回事。`
  const known = [
    thresholdPace && `阈值 ${thresholdPace}`,
    weekKm && `近 4 周每周 ${weekKm} 公里`,
    session && `${day} ${session}`,
  ]
  return {
    explanation: [own, ahead].filter(Boolean).join('\n\n'),
    contextSummary: known.filter(Boolean).join(' · ') || null,
  }
}
