/*
 * Turns an exchange that is already worked out into a timed stream, in which the client sees the
 * coach look things up, read and speak. The generators yield pairs of a wait in milliseconds and
 * an event. They neither wait nor send anything themselves; that is left to whoever iterates them.
 * The opening, a step with tools, the opened books and the reply text have a generator each, and
 * all of them draw on the same exchange.
 */
import type { ChatStreamPayloads, ReasoningEffort } from '../../../src/lib/api/coach-stream.ts'
import type { DeskReading } from '../desk/answers.ts'
import type { Exchange, Step } from '../exchange.ts'
import type { Passage } from '../desk/passages.ts'

/** An answer as events, and how long the coach takes for each */

type EventName = keyof ChatStreamPayloads
/**
 * A union with one member per event name, so that a name can't be paired with the data of another
 * event.
 */
export type CoachEvent = { [Name in EventName]: { event: Name; data: ChatStreamPayloads[Name] } }[EventName]
/** An event, and the milliseconds before it comes */
type Timed = [takes: number, event: CoachEvent]

const TURNING_TO_IT = 350
/**
 * Waits for the results of successive calls, used in rotation: the fifth call of a step takes 420
 * again.
 */
const LOOKING = [420, 610, 380, 540]
const READING = 700
const SPOKEN_WORD = 45
const THOUGHT_WORD = 30
const AT_ONCE = 60

/**
 * Chinese puts no spaces between words, so splitting at spaces wouldn't do. The segments include
 * punctuation and spaces; joined in order, they give back the whole text.
 */
const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })
const wordsOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment)

// ---- Looking things up ----

function* searchEvents(passages: readonly Passage[]): Generator<Timed> {
  const books = passages.map(({ title, bookKey }) => ({ title, bookKey, hits: 1 }))
  yield [AT_ONCE, { event: 'retrieval.start', data: { bookCount: books.length } }]
  yield [READING, { event: 'retrieval.result', data: { hits: books.length, books } }]
}

type Call = Step['calls'][number]

function* callEvents({ id, name, result, progress }: Call, takes: number, passages: readonly Passage[]) {
  for (const content of progress) yield [READING, { event: 'analysis.progress', data: { content } }] as Timed
  // The books come before the tool's result. They are the passages of the whole exchange, not of
  // this call alone.
  if (name === 'retrieveTrainingKnowledge') yield* searchEvents(passages)
  yield [takes, { event: 'tool.result', data: { id, name, result } }] as Timed
  if (name !== 'suggestCoachNote') return
  // The result of this tool must be JSON with a `text`, which becomes the title of the draft.
  const { text: title } = JSON.parse(result) as { text: string }
  yield [AT_ONCE, { event: 'coach-note.draft', data: { title } }] as Timed
}

/** If the exchange `isLarge`, the client also shows which experts look things up. */
export function* toolStepEvents(
  step: Step,
  place: number,
  { isLarge, passages }: Exchange,
): Generator<Timed> {
  const { thought, calls } = step
  yield [TURNING_TO_IT, { event: 'step.start', data: { step: place } }]
  for (const content of wordsOf(thought))
    yield [THOUGHT_WORD, { event: 'reasoning.delta', data: { content } }]
  // All calls of the step are announced before the first result comes, so the client can list them
  // while it waits.
  for (const { id, name, arguments: settings } of calls)
    yield [AT_ONCE, { event: 'tool.call', data: { id, name, arguments: settings } }]

  const experts = isLarge ? [...new Set(calls.map(({ expert }) => expert))] : []
  const expertEvent = (label: string, status: 'running' | 'ok'): Timed => [
    AT_ONCE,
    { event: 'expert.delta', data: { name: label, label, status } },
  ]
  for (const expert of experts) yield expertEvent(expert, 'running')
  for (const [at, call] of calls.entries()) {
    yield* callEvents(call, LOOKING[at % LOOKING.length]!, passages)
    // An expert is done after the last call that is his. With calls by A, B and A, B turns `ok`
    // after the second and A only after the third.
    const isDone = calls.slice(at + 1).every(({ expert }) => expert !== call.expert)
    if (isDone && experts.length) yield expertEvent(call.expert, 'ok')
  }
}

function* deskEvents({ sources }: DeskReading): Generator<Timed> {
  for (const { id: sourceId, book, bookKey, chapter: chapterIndex, mark } of sources) {
    // A source without a chapter stands for the book as a whole; its length is then that of the
    // overview, unless a mark has a quote.
    const chapter = chapterIndex === null ? null : book.chapters[chapterIndex]!
    const about = {
      sourceId,
      sourceKind: mark ? 'MARK' : 'LIBRARY',
      bookKey,
      title: book.title,
      // Runners read this number, which counts from 1.
      chapterIndex: chapterIndex === null ? null : chapterIndex + 1,
      chapterTitle: chapter?.title,
      chars: (mark?.quote ?? chapter?.text ?? book.overview).length,
    }
    yield [READING, { event: 'source.read', data: { ...about, status: 'read' } }]
  }
}

/** The books that he opens: those on the desk, else those that he quotes, unless a search has listed them already. */
export function* readingEvents({ passages, steps, desk }: Exchange): Generator<Timed> {
  if (desk) return yield* deskEvents(desk)
  const names = steps.flatMap(({ calls }) => calls.map(({ name }) => name))
  // The search has already sent its own list of these passages in `searchEvents`, so they would
  // appear twice.
  if (names.includes('retrieveTrainingKnowledge')) return
  // These chapters count from 1 already, unlike those of the desk's sources, and are passed on as
  // they are.
  for (const { bookKey, title, chapter: chapterIndex, chapterTitle, text } of passages) {
    const about = { sourceKind: 'LIBRARY', bookKey, title, chapterIndex, chapterTitle, chars: text.length }
    yield [READING, { event: 'source.read', data: { ...about, status: 'read' } }]
  }
}

// ---- Speaking ----

export function* openingEvents(
  skill: string | undefined,
  effort: ReasoningEffort | undefined,
  { steps }: Exchange,
): Generator<Timed> {
  if (skill) yield [AT_ONCE, { event: 'skill.matched', data: { name: skill } }]
  if (!effort) return
  // An answer without steps is reported with `low` effort and a reason, whatever was requested,
  // except that `none` stays `none`.
  const isIdle = !steps.length && effort !== 'none'
  const data = {
    requestedEffort: effort,
    effectiveEffort: isIdle ? ('low' as const) : effort,
    reason: isIdle ? '这句不用多想' : '',
  }
  yield [AT_ONCE, { event: 'reasoning.effort', data }]
}

export function* replyTextEvents({ text }: Exchange): Generator<Timed> {
  for (const content of wordsOf(text)) yield [SPOKEN_WORD, { event: 'message.delta', data: { content } }]
}
