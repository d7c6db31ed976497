/*
 * Turns the events of a streamed answer into successive states of one immutable turn.
 * `reduceStreamEvent` picks a handler by the event's name; the handler updates the turn and passes
 * it to `withEntry` if the event belongs in the log. What no handler knows is tried as a reading
 * event. Ignored events return the turn they were given, so callers can compare by identity. After
 * a break, `newTurn` carries the tool calls and the log over, and the checks for duplicates keep
 * repeated calls, results and the start of the answer from being logged twice.
 */
import type { ReasoningEffort } from '@/lib/api/coach-stream'
import { finiteNumberOrNull, isRecord, knownValueOrNull } from '@/lib/checks'
import { normalizeReadingEvent } from './reading-event'
import type { ChatStreamEvent } from '@/lib/coach/stream'
import type { ProcessLogEntry, StreamingToolCall, StreamingTurn, TurnProcessRecord } from './turn'

/** How an answer grows, event by event. */

const LOG_LIMIT = 400
const PROGRESS_LIMIT = 12
const RECORD_LIMIT = 60
const RESULT_CHARS = 600
const ERROR_CHARS = 200
const EFFORTS: readonly ReasoningEffort[] = ['none', 'low', 'high', 'max']
const EXPERT_STATES = ['running', 'ok', 'failed'] as const

/**
 * Ids rise even if two turns begin in the same millisecond or the clock goes back: at 1,000,000
 * the first id is 1,000,000,000 and the next one 1,000,000,001.
 */
let lastTurnId = 0

/**
 * After a break the service repeats the answer from its beginning. The tool calls stay, so that their cards don't
 * disappear.
 */
export function newTurn(now: number, before?: StreamingTurn): StreamingTurn {
  lastTurnId = Math.max(lastTurnId + 1, now * 1000)
  return {
    id: lastTurnId,
    content: '',
    isComplete: false,
    toolCalls: before?.toolCalls ?? [],
    reasoningSteps: [],
    process: before?.process ?? [],
    startedAt: before?.startedAt ?? now,
    ...(before && { resumed: true }),
  }
}

/** Keeps the text from before a break until the resumed stream is longer or says something else. */
export const keepEarlierText = (turn: StreamingTurn, before?: StreamingTurn): StreamingTurn =>
  before?.content.startsWith(turn.content) ? { ...turn, content: before.content } : turn

type Payload = Record<string, unknown>

/** Plain text counts as `content`. */
const payloadOf = ({ data, rawData }: ChatStreamEvent): Payload =>
  isRecord(data) ? data : { content: typeof data === 'string' ? data : rawData }

/**
 * Numbers count as text, so an id sent as 12 in one event and as "12" in another is the same id.
 * Anything else becomes empty, which most handlers treat as missing.
 */
const textOf = (value: unknown) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
/**
 * A negative index, as `findIndex` gives for no match, appends the item. Otherwise the other items
 * stay the same objects.
 */
const withItem = <T>(items: readonly T[], index: number, item: T) =>
  index < 0 ? [...items, item] : items.map((old, at) => (at === index ? item : old))

// ---- The log ----

type NewEntry = ProcessLogEntry extends infer Entry
  ? Entry extends unknown
    ? Omit<Entry, 'at'>
    : never
  : never

/**
 * The order of keys counts: {a, b} and {b, a} would be two different events.
 */
const isSameEvent = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Matters most after a break, when the log is carried over and the stream starts again. Calls and
 * results are matched by id, and an answer begins once per log. The kinds not named here may
 * repeat.
 */
function isLogged(log: readonly ProcessLogEntry[], entry: NewEntry): boolean {
  if (entry.kind === 'answer') return log.some(({ kind }) => kind === 'answer')
  if (entry.kind === 'tool.call' || entry.kind === 'tool.result')
    return log.some((logged) => logged.kind === entry.kind && logged.id === entry.id)
  if (entry.kind === 'reading')
    return log.some((logged) => logged.kind === 'reading' && isSameEvent(logged.event, entry.event))
  return false
}

/** All thinking within a step is one entry that is updated, and so are successive heartbeats. */
function withEntry(turn: StreamingTurn, entry: NewEntry, now: number): StreamingTurn {
  const log = turn.process
  // Measured from the start time of the turn passed in, so a handler that corrects the start must
  // do so before it calls this.
  const at = Math.max(0, now - turn.startedAt)
  if (entry.kind === 'think') {
    const index = log.findIndex((logged) => logged.kind === 'think' && logged.step === entry.step)
    if (index >= 0) {
      // Only `lastAt` moves. The entry keeps its place and its `at`, so the two span the thinking
      // of that step.
      const thought = { ...log[index]!, lastAt: at } as ProcessLogEntry
      return { ...turn, process: withItem(log, index, thought) }
    }
  }
  // This turn already holds the handler's changes: a repeated tool call still updates its card,
  // though it adds nothing to the log.
  if (isLogged(log, entry)) return turn
  const goesOn = entry.kind === 'heartbeat' && log.at(-1)?.kind === 'heartbeat'
  const process = [...(goesOn ? log.slice(0, -1) : log), { ...entry, at } as ProcessLogEntry]
  return { ...turn, process: process.slice(-LOG_LIMIT) }
}

/** The log keeps only the error of a long result; the whole result stays with the tool call. */
export function compactToolResult(result: string): string {
  // Exactly 600 characters are still logged whole. Beyond that, a result without a textual `error`
  // becomes an empty object.
  if (result.length <= RESULT_CHARS) return result
  try {
    const { error } = JSON.parse(result) as { error?: unknown }
    if (typeof error === 'string') return JSON.stringify({ error: error.slice(0, ERROR_CHARS) })
  } catch {
    // Not JSON, so there is no `error` to keep
  }
  return '{}'
}

// ---- The events ----

type Reduce = (turn: StreamingTurn, payload: Payload, now: number) => StreamingTurn

function withToolCall(turn: StreamingTurn, call: StreamingToolCall): StreamingTurn {
  // A known call keeps its place, and the new fields are laid over the old ones. What `call`
  // leaves out, such as `progress`, survives; what it names is overwritten, even with an empty
  // text.
  const index = turn.toolCalls.findIndex(({ id }) => id === call.id)
  return { ...turn, toolCalls: withItem(turn.toolCalls, index, { ...turn.toolCalls[index], ...call }) }
}

const REDUCE: Record<string, Reduce> = {
  'reasoning.effort'(turn, payload) {
    const requestedEffort = knownValueOrNull(EFFORTS, payload.requestedEffort)
    const effectiveEffort = knownValueOrNull(EFFORTS, payload.effectiveEffort)
    if (!requestedEffort || !effectiveEffort) return turn
    return {
      ...turn,
      reasoningEffort: { requestedEffort, effectiveEffort, reason: textOf(payload.reason) },
    }
  },

  /** The service may have begun before this page connected. */
  heartbeat(turn, payload, now) {
    // The start can only move earlier. If a beat reports 12,000 ms when 10,000 have passed here,
    // the start moves back by 2,000; a smaller report changes nothing. Without a report, the time
    // since the start is logged.
    const reported = finiteNumberOrNull(payload.elapsedMs)
    const startedAt =
      reported !== null && reported >= 0 ? Math.min(turn.startedAt, now - reported) : turn.startedAt
    const elapsedMs = reported ?? Math.max(0, now - startedAt)
    return withEntry({ ...turn, startedAt }, { kind: 'heartbeat', elapsedMs }, now)
  },

  'coach-note.draft': (turn, payload, now) =>
    withEntry(turn, { kind: 'note', title: textOf(payload.title) || null }, now),

  'skill.matched': (turn, payload) => ({ ...turn, skillName: textOf(payload.name) || undefined }),

  'step.start'(turn, payload, now) {
    // `Number` would turn null and an empty text into 0, a valid step. As NaN they clear the
    // current step instead, and thoughts that follow are filed under step 0.
    const step = payload.step === null || payload.step === '' ? Number.NaN : Number(payload.step)
    if (!Number.isFinite(step)) return { ...turn, step: undefined }
    return withEntry({ ...turn, step }, { kind: 'step', step }, now)
  },

  'reasoning.delta'(turn, payload, now) {
    const content = textOf(payload.content)
    if (!content) return turn
    const step = turn.step ?? 0
    const steps = turn.reasoningSteps
    const index = steps.findIndex((thought) => thought.step === step)
    // A step without thoughts yet has index -1, so its text begins empty and `withItem` appends
    // it.
    const text = (steps[index]?.text ?? '') + content
    const reasoningSteps = withItem(steps, index, { step, text })
    const lastAt = Math.max(0, now - turn.startedAt)
    return withEntry({ ...turn, reasoningSteps }, { kind: 'think', step, lastAt }, now)
  },

  'message.delta'(turn, payload, now) {
    const delta = textOf(payload.content)
    if (!delta) return turn
    const grown = { ...turn, content: turn.content + delta }
    // Only the first piece touches the log; later ones leave `process` the same object.
    return turn.content ? grown : withEntry(grown, { kind: 'answer' }, now)
  },

  'analysis.progress'(turn, payload, now) {
    const text = textOf(payload.content).trim()
    // No call id is read from the event, so the progress goes to the latest call that is still
    // running. The copy is needed because `reverse` changes its array.
    const running = [...turn.toolCalls].reverse().find(({ status }) => status === 'running')
    if (!text || !running) return turn
    const lines = running.progress ?? []
    // A repeat of the last line isn't added again. From the thirteenth line on, the oldest one
    // drops out.
    const progress = lines.at(-1) === text ? lines : [...lines, text].slice(-PROGRESS_LIMIT)
    return withEntry(withToolCall(turn, { ...running, progress }), { kind: 'analysis', text }, now)
  },

  'expert.delta'(turn, payload, now) {
    const id = textOf(payload.name)
    const status = knownValueOrNull(EXPERT_STATES, payload.status)
    if (!id || !status) return turn
    return withEntry(turn, { kind: 'expert', id, label: textOf(payload.label), status }, now)
  },

  'tool.call'(turn, payload, now) {
    const id = textOf(payload.id)
    if (!id) return turn
    const call = { id, name: textOf(payload.name) || 'unknownTool', arguments: textOf(payload.arguments) }
    return withEntry(
      withToolCall(turn, { ...call, status: 'running' }),
      { kind: 'tool.call', ...call, step: turn.step ?? 0 },
      now,
    )
  },

  'tool.result'(turn, payload, now) {
    const id = textOf(payload.id)
    if (!id) return turn
    // The arguments have to be passed on, because `withToolCall` would overwrite them with the
    // empty default. A result whose call was never seen creates a completed call of its own.
    const known = turn.toolCalls.find((call) => call.id === id)
    const name = textOf(payload.name) || known?.name || 'unknownTool'
    const result = textOf(payload.result)
    return withEntry(
      withToolCall(turn, { id, name, arguments: known?.arguments ?? '', result, status: 'complete' }),
      { kind: 'tool.result', id, name, result: compactToolResult(result) },
      now,
    )
  },

  // Marks the turn but doesn't complete it: `conclude` in `useCoachTurns` reads the message later
  // and has a text ready for this default.
  error: (turn, payload) => ({ ...turn, errorMessage: textOf(payload.message) || 'agent-loop-failed' }),
}

/** Returns the same object for an event that isn't known. */
export function reduceStreamEvent(turn: StreamingTurn, event: ChatStreamEvent, now: number): StreamingTurn {
  const payload = payloadOf(event)
  // `hasOwn` keeps an event named like an inherited method, such as `toString`, from being taken
  // for a handler.
  if (Object.hasOwn(REDUCE, event.event)) return REDUCE[event.event]!(turn, payload, now)
  const reading = normalizeReadingEvent(event.event, payload)
  return reading ? withEntry(turn, { kind: 'reading', event: reading }, now) : turn
}

// ---- Records of past turns ----

export type ProcessRecords = ReadonlyMap<string, TurnProcessRecord>

/** Records how an answer came about, by the id of its question. Only the latest records are kept. */
export function recordTurnProcess(
  records: ProcessRecords,
  questionId: string,
  turn: StreamingTurn,
  outcome: TurnProcessRecord['outcome'],
  now: number,
): ProcessRecords {
  // With an empty log the same map comes back, so assigning it to the `records` ref triggers no
  // update.
  if (!turn.process.length) return records
  const record: TurnProcessRecord = {
    log: turn.process,
    durationMs: Math.max(0, now - turn.startedAt),
    outcome,
    answered: turn.content.trim() !== '',
    errorMessage: turn.errorMessage ?? null,
    resumed: turn.resumed === true,
  }
  // A map keeps the order of insertion, so the slice drops from the front: with 61 questions the
  // first one goes. The copy leaves the given map unchanged.
  return new Map([...new Map(records).set(questionId, record)].slice(-RECORD_LIMIT))
}
