/*
 * Builds the list of steps that the coach took from the log of a turn. buildProcessTimeline walks
 * the log once, in order, and collects entries in drafts, one for each key; the handlers share the
 * current step, the calls by id and the analyses still open, so the order of entries matters.
 * Afterwards mergeBooks joins a search with the books it searched, and toCard works out state,
 * duration, items and words of each draft. The whole timeline is computed anew from the log on
 * each call, and nothing is kept between calls.
 */
import type { ReadingEvent } from '../conversation/reading-event'
import type { ProcessLogEntry } from '../conversation/turn'
import { buildReadingProgress, type ReadingProgress, type StepWords } from './reading'
import { titleOf, wordsOf } from './step-words'
import { readToolResult, type CompletedToolCall } from './tool-result'
import { callItemName, toolPurposeOf, type ToolCallToDescribe } from './tool-texts'
import { isAnalysisTool, isAskingTool, isPrivateTool, toolGroupOf, type ToolGroup } from './tools'

/** What the coach did for an answer, as a list of steps in words. */

export type StepState = 'running' | 'done' | 'failed'
/**
 * A new kind also needs an entry in WORDS, which has one for each of these.
 */
export type StepKind = ToolGroup | 'think' | 'books' | 'experts' | 'note' | 'analysis'

export interface ProcessItem {
  key: string
  text: string
  state: StepState
  /**
   * For a tool call its purpose, for an expert a short text about the state.
   */
  hint: string | null
}

export interface ProcessCard extends StepWords {
  key: string
  kind: StepKind
  state: StepState
  /** What he wants to find out, if the step has a single tool call */
  purpose: string | null
  /**
   * Null while the step runs, and if the times are meaningless
   */
  durationMs: number | null
  /** What the step's tool calls are about, each thing once, or the experts whom he asked */
  items: readonly ProcessItem[]
  /** The last lines that an analysis has reported */
  progress: readonly string[]
  callIds: readonly string[]
  reading: ReadingProgress | null
}

export interface ProcessTimeline {
  cards: readonly ProcessCard[]
  /** What the coach is doing now */
  title: string
  /** Steps besides thinking */
  doneCount: number
  /** When the last entry was added or went on, heartbeats included; like `answerAt`, in ms since the turn began */
  lastSignalAt: number
  /**
   * Null until the first entry of the answer
   */
  answerAt: number | null
  hasHeartbeat: boolean
  isTimed: boolean
}

interface Call extends ToolCallToDescribe {
  id: string
  /**
   * The time of the call itself until its result comes
   */
  endedAt: number
  progress: string[]
}

/** A step while it is put together from the log */
interface Draft {
  key: string
  kind: StepKind
  startedAt: number
  /**
   * Tool results don't move this; they set the call's own endedAt, and toCard takes the later of
   * the two.
   */
  endedAt: number
  calls: Call[]
  /**
   * Reading events in the order of the log, from which buildReadingProgress works out the state of
   * the books
   */
  events: ReadingEvent[]
  hits: number | null
  /**
   * By expert id, so an update replaces the earlier state but keeps the expert's place
   */
  experts: Map<string, ProcessItem>
}

const newDraft = (key: string, kind: StepKind, startedAt: number): Draft => ({
  key,
  kind,
  startedAt,
  endedAt: startedAt,
  calls: [],
  events: [],
  hits: null,
  experts: new Map(),
})

/**
 * A long analysis may report more; the card keeps the newest.
 */
const PROGRESS_LINES = 12
const EXPERT_STATES = {
  running: { state: 'running', hint: '在看' },
  ok: { state: 'done', hint: '看完了' },
  failed: { state: 'failed', hint: '没赶上' },
} as const

interface TimelineOptions {
  /** False if the times are meaningless: the stream was resumed, or only the stored messages are left */
  isTimed?: boolean
  /** The complete results, because the log shortens long ones */
  answers?: readonly CompletedToolCall[]
}

type Entry<Kind extends ProcessLogEntry['kind']> = Extract<ProcessLogEntry, { kind: Kind }>

/**
 * Entries of kinds without a handler, such as heartbeats, make no step, but they still count for
 * lastSignalAt.
 */
export function buildProcessTimeline(
  log: readonly ProcessLogEntry[],
  { isTimed = true, answers = [] }: TimelineOptions = {},
): ProcessTimeline {
  const results = new Map(answers.map(({ callId, result }) => [callId, result]))
  const drafts = new Map<string, Draft>()
  const calls = new Map<string, Call>()
  const openAnalyses = new Set<Call>()
  // The step that the log has reached. Searches are filed under it, while thoughts and tool calls
  // bring their own step.
  let step = 0
  let searchedBooks: number | null = null
  let answerAt: number | null = null

  /** A step lasts from the first entry about it to the last one. */
  function draftOf(key: string, kind: StepKind, at: number): Draft {
    const draft = drafts.get(key) ?? newDraft(key, kind, at)
    draft.endedAt = at
    // Setting a key that exists keeps its place in the Map, so the steps stay in the order in
    // which they began.
    drafts.set(key, draft)
    return draft
  }

  const take: { [Kind in ProcessLogEntry['kind']]?: (entry: Entry<Kind>, index: number) => void } = {
    step(entry) {
      step = entry.step
    },
    think({ at, ...entry }) {
      // A thought is one entry that goes on growing, so its end is lastAt rather than the time of
      // the entry.
      draftOf(`think:${entry.step}`, 'think', at).endedAt = entry.lastAt
    },
    answer({ at }) {
      answerAt ??= at
    },
    note({ at }, index) {
      // The index keeps two notes with the same time apart.
      draftOf(`note:${at}:${index}`, 'note', at)
    },
    expert({ at, id, label, status }) {
      const { experts } = draftOf('experts', 'experts', at)
      // Later updates may come without a label; the name given earlier then stays.
      const text = label || experts.get(id)?.text || '专家'
      experts.set(id, { key: id, text, ...EXPERT_STATES[status] })
    },
    /** A search without books is a search of the training knowledge. */
    reading({ at, event }) {
      // A start tells by its number of books where the search belongs. The events after it don't,
      // so they go to the books step if there is one by then.
      const isOfBooks =
        event.kind === 'source.read' ||
        (event.kind === 'retrieval.start' ? event.bookCount > 0 : drafts.has('books'))
      if (event.kind === 'retrieval.start' && isOfBooks) searchedBooks = event.bookCount
      if (isOfBooks) draftOf('books', 'books', at).events.push(event)
      else {
        const knowledge = draftOf(`knowledge:${step}`, 'knowledge', at)
        if (event.kind === 'retrieval.result') knowledge.hits = event.hits
      }
    },
    analysis({ text }) {
      // A progress line goes to the analysis opened last that has no result yet. With none open it
      // is dropped, and so is a repeat of the line before.
      const progress = [...openAnalyses].at(-1)?.progress
      if (progress && progress.at(-1) !== text) progress.push(text)
    },
    'tool.call'({ at, id, name, arguments: callArguments, step: callStep }) {
      // An id seen before would make a second item. Private and asking tools are no steps, and
      // since they aren't put in calls either, their results are ignored too.
      if (calls.has(id) || isPrivateTool(name) || isAskingTool(name)) return
      const call: Call = { id, name, arguments: callArguments, result: null, endedAt: at, progress: [] }
      const kind = isAnalysisTool(name) ? 'analysis' : toolGroupOf(name)
      const isShared = kind === 'read' || kind === 'knowledge'
      // Lookups and knowledge searches of the same step share a draft, such as read:1. Other calls
      // get one each under their own id.
      draftOf(`${kind}:${isShared ? callStep : id}`, kind, at).calls.push(call)
      calls.set(id, call)
      if (kind === 'analysis') openAnalyses.add(call)
    },
    'tool.result'({ at, id, result }) {
      const call = calls.get(id)
      if (!call) return
      // The draft holds this same object, so it must be changed in place: a copy would leave the
      // step running forever.
      Object.assign(call, { result: results.get(id) ?? readToolResult(result), endedAt: at })
      openAnalyses.delete(call)
    },
  }
  for (const [index, entry] of log.entries()) {
    ;(take[entry.kind] as ((entry: ProcessLogEntry, index: number) => void) | undefined)?.(entry, index)
  }

  // Heartbeats are left out here, or one that arrives during a long thought would make the thought
  // look finished.
  const signals = log.filter(({ kind }) => kind !== 'heartbeat')
  const isThinking = answerAt === null && signals.at(-1)?.kind === 'think'
  const lastKey = [...drafts.keys()].at(-1)
  const cards = mergeBooks([...drafts.values()]).map((draft) =>
    toCard(draft, isTimed, searchedBooks, isThinking && draft.key === lastKey),
  )
  return {
    cards,
    title: titleOf(cards, answerAt !== null),
    doneCount: cards.filter(({ kind }) => kind !== 'think').length,
    lastSignalAt: Math.max(0, ...log.map((entry) => ('lastAt' in entry ? entry.lastAt : entry.at))),
    answerAt,
    hasHeartbeat: signals.length < log.length,
    isTimed,
  }
}

/** Reading books, and the search that finds passages in them, are one step. */
function mergeBooks(drafts: Draft[]): Draft[] {
  // The first search with tool calls is the one that is joined; if either half is missing, the
  // drafts stay as they are.
  const books = drafts.find(({ kind }) => kind === 'books')
  const search = drafts.find(({ kind, calls }) => kind === 'knowledge' && calls.length)
  if (!books || !search) return drafts
  // Key, calls and hits come from the search, the events from the books. The kind has to become
  // books so that toCard builds the reading.
  const merged: Draft = {
    ...search,
    kind: 'books',
    events: books.events,
    startedAt: Math.min(books.startedAt, search.startedAt),
    endedAt: Math.max(books.endedAt, search.endedAt),
  }
  // The merged step takes the place of the search in the list.
  return drafts.filter((draft) => draft !== books).map((draft) => (draft === search ? merged : draft))
}

// ---- One step ----

const stateOfCall = ({ result }: Call): StepState =>
  result ? (result.hasFailed ? 'failed' : 'done') : 'running'

/**
 * One missing result keeps the step running, and it fails only if all calls did: one failure out
 * of two is still done. Needs at least one call, because every() is true for an empty list and
 * would give failed.
 */
function stateOfCalls(calls: readonly Call[]): StepState {
  if (calls.some(({ result }) => !result)) return 'running'
  return calls.every(({ result }) => result?.hasFailed) ? 'failed' : 'done'
}

/**
 * A pending book without a chapter isn't being read and doesn't hold the step open.
 */
const isTurningPages = ({ phase, books }: ReadingProgress) =>
  phase === 'retrieving' ||
  (phase === 'reading' &&
    books.some(({ state, chapterIndex }) => state === 'pending' && chapterIndex !== null))

function stateOf({ kind, calls, experts, hits }: Draft, reading: ReadingProgress | null): StepState {
  if (reading) {
    // Books may be read without a search. A failed search doesn't fail the step, as the reading
    // shows what came of it.
    const search = calls.length ? stateOfCalls(calls) : 'done'
    return isTurningPages(reading) || search === 'running' ? 'running' : 'done'
  }
  if (calls.length) return stateOfCalls(calls)
  if (kind === 'experts') {
    // Experts who failed show it in their own items; the step as a whole is done once nobody is
    // running.
    return [...experts.values()].some(({ state }) => state === 'running') ? 'running' : 'done'
  }
  // Without calls, a knowledge search runs until the number of passages is known. Thoughts count
  // as done here, and toCard overrides that for the current one.
  return kind === 'knowledge' && hits === null ? 'running' : 'done'
}

/** One item for each thing, however often the coach looked at it */
function itemsOf(calls: readonly Call[]): ProcessItem[] {
  const items = new Map<string, ProcessItem>()
  for (const call of calls) {
    const text = callItemName(call)
    const hint = toolPurposeOf(call.arguments)
    // Calls with the same text are the same thing. The first one gives the key, state and hint.
    if (!items.has(text)) items.set(text, { key: call.id, text, state: stateOfCall(call), hint })
  }
  return [...items.values()]
}

/**
 * State comes first, since the duration depends on it, and the words depend on both.
 */
function toCard(
  draft: Draft,
  isTimed: boolean,
  searchedBooks: number | null,
  isThinkingNow: boolean,
): ProcessCard {
  const { key, kind, calls, events, experts, startedAt } = draft
  const reading = kind === 'books' ? buildReadingProgress(events) : null
  const state = isThinkingNow ? 'running' : stateOf(draft, reading)
  // For example, lookups called at 2400 and 2500 with results at 4000 and 5000 end at 5000.
  const endedAt = Math.max(draft.endedAt, ...calls.map((call) => call.endedAt))
  const durationMs = isTimed && state !== 'running' ? Math.max(0, endedAt - startedAt) : null
  const items = kind === 'experts' ? [...experts.values()] : itemsOf(calls)
  const progress = calls.flatMap((call) => call.progress).slice(-PROGRESS_LINES)
  return {
    key,
    kind,
    state,
    ...wordsOf({ ...draft, state, durationMs, items, progress, reading, searchedBooks }),
    purpose: calls.length === 1 ? toolPurposeOf(calls[0]!.arguments) : null,
    durationMs,
    items,
    progress,
    callIds: calls.map(({ id }) => id),
    reading,
  }
}
