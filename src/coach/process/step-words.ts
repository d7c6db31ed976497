/*
 * Turns the facts about one step into a title and a short summary, and picks the single line that
 * says what the coach is doing at the moment. wordsOf finds the function for the step's kind in
 * WORDS and hands it what toCard has gathered, so nothing here reads the log or keeps state.
 * titleOf runs afterwards, on finished cards, and reuses their titles except for books and
 * experts, which get their own wording while they run.
 */
import { chapterBeingReadText, readingWords, type StepWords } from './reading'
import type { ProcessCard, StepKind } from './timeline'
import { callTitle, clipText, knowledgeQueryOf, type ToolCallToDescribe } from './tool-texts'

/** A step in words, while the coach is at it and afterwards */

/** At least 1, because nothing takes 0 seconds */
export const secondsOf = (ms: number) => Math.max(1, Math.round(ms / 1000))

/** What a step's words are made of */
interface Facts extends Pick<
  ProcessCard,
  'kind' | 'state' | 'durationMs' | 'items' | 'progress' | 'reading'
> {
  calls: readonly ToolCallToDescribe[]
  /** Passages that a search of the training knowledge found */
  hits: number | null
  /** The number of books that he searches; null if he searches none */
  searchedBooks: number | null
}

const plain = (title: string, summary: string | null = null): StepWords => ({ title, summary })

function thoughtWords({ state, durationMs }: Facts): StepWords {
  if (state === 'running') return plain('教练在想')
  return plain(durationMs === null ? '想了一会儿' : `想了 ${secondsOf(durationMs)} 秒`)
}

function expertWords({ items }: Facts): StepWords {
  const atWork = items.filter(({ state }) => state === 'running')
  // Experts who failed appear in the summary once nobody is at work any more; until then they are
  // merely missing from the count of those who are done.
  const late = items.filter(({ state }) => state === 'failed').length
  if (!atWork.length) return plain(`${items.length} 位专家看了你的情况`, late ? `${late} 位没赶上` : null)
  // Two names at most, to keep the title short. With three at work and one done, it names two and
  // the summary says 1/4 位看完.
  const names = atWork.slice(0, 2).map(({ text }) => text)
  const done = items.filter(({ state }) => state === 'done').length
  return plain(`${names.join('、')}在看`, `${done}/${items.length} 位看完`)
}

function knowledgeWords({ calls, state, hits }: Facts): StepWords {
  if (state === 'failed') return plain('训练知识没查到')
  const isRunning = state === 'running'
  const head = isRunning ? '正在查阅训练知识' : '查阅了训练知识'
  const found = hits === null ? null : `命中 ${hits} 段`
  // Without a tool call there is no query to quote, as the step is known from its search events
  // alone.
  if (!calls.length) return plain(isRunning ? head : '查了知识库', found)
  const query = calls.length === 1 ? knowledgeQueryOf(calls[0]!.arguments) : null
  if (query) return plain(`${head}：${clipText(query)}`, found)
  // A search that found 0 passages still says 命中 0 段, because ?? gives way to the number of calls
  // at null, not at 0.
  return plain(head, found ?? (calls.length > 1 ? `${calls.length} 项同时查` : null))
}

/** Something that he looked at twice counts once. */
function lookWords({ calls, items, state }: Facts): StepWords {
  // One item may stand for several calls, so the latest call gives the title. This comes before
  // the check for failure so that a single failed lookup keeps its own, more exact text.
  if (items.length === 1) return plain(callTitle(calls.at(-1)!))
  if (state === 'failed') return plain('训练信息没看到')
  return plain(state === 'running' ? '正在看训练信息' : `看了 ${items.length} 项训练信息`)
}

const WORDS: Record<StepKind, (facts: Facts) => StepWords> = {
  think: thoughtWords,
  // The reading is there for each step of this kind, because toCard builds it whenever the kind is
  // books.
  books: ({ reading, searchedBooks }) => readingWords(reading!, searchedBooks),
  experts: expertWords,
  note: () => plain('写了一份笔记草稿'),
  chart: ({ calls, state }) =>
    plain({ running: '正在画图', done: '画了图', failed: callTitle(calls[0]!) }[state]),
  // While it runs, the newest reported line is the title; before the first one, the call's own
  // title stands in.
  analysis: ({ calls, state, progress }) =>
    plain((state === 'running' && progress.at(-1)) || callTitle(calls[0]!)),
  draft: ({ calls }) => plain(callTitle(calls[0]!)),
  knowledge: knowledgeWords,
  read: lookWords,
}
export const wordsOf = (facts: Facts) => WORDS[facts.kind](facts)

function titleNow({ kind, title, items, reading }: ProcessCard): string {
  if (kind === 'books') return (reading && chapterBeingReadText(reading)) ?? title
  if (kind !== 'experts') return title
  // Failed experts count as back here, unlike in expertWords, since there is nothing left to wait
  // for from them.
  const back = items.filter(({ state }) => state !== 'running').length
  if (items.length === 1) return '专家在看'
  return `${items.length} 位专家在看${back ? ` · 已回来 ${back} 位` : ''}`
}

/** What the coach is doing now */
export function titleOf(cards: readonly ProcessCard[], isAnswering: boolean): string {
  // The answer takes precedence even if some step is still marked as running.
  if (isAnswering) return '教练在写回答'
  const running = cards.filter(({ state }) => state === 'running').at(-1)
  if (running) return titleNow(running)
  return cards.length ? '教练在整理刚才看到的' : '教练在看你的问题'
}
