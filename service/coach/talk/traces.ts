/*
 * Reconstructs, turn by turn, how the coach came to his answers. A turn is a question with all
 * messages up to the next one, and it is cut out of the stored conversation anew on each request.
 * Only what the messages can't tell, such as times and status, is recorded while the answer runs,
 * through `beginTrace` and the two functions it returns. Summaries, details and archive files are
 * all derived from these turns; where no figures were recorded, tokens and durations are null.
 */
import type { MessageRecord } from '../../../src/lib/api/coach.ts'
import type { TraceDetail, TraceEvent, TraceStatus, TraceSummary } from '../../../src/lib/api/ai-traces.ts'
import { people, sampleId } from '../../people.ts'
import { worldPart, type World } from '../../world.ts'
import type { Conversation } from '../conversation.ts'
import { conversationsOf } from './conversations.ts'

/** How the coach came to each answer, for his operators */

export const mayReview = (userId: number | null) => userId === sampleId.reviewer

// ---- What is known of a turn besides its messages ----

interface TurnFigures {
  /** Sent by the page that asked; several questions may share it. */
  traceId: string | null
  skill: string | undefined
  startedAt: number
  firstWordAt: number | null
  endedAt: number | null
  status: TraceStatus
}

/** By the question's id */
const figures = worldPart('coach-turn-figures', () => new Map<string, TurnFigures>())

/**
 * Allows 1 to 96 letters, digits, underscores, dots, colons and hyphens, with at least one
 * character that isn't a dot: `run.1` passes, `..` doesn't. The id becomes part of a file name in
 * `artifactsOf`, so a slash must not get in.
 */
const TRACE_ID = /^(?=.*[^.])[\w.:-]{1,96}$/

export function beginTrace(world: World, questionId: string, traceId = '', skill?: string) {
  // An id that doesn't fit is dropped without an error, and `turnsOf` then gives the turn a
  // generated one.
  const figure: TurnFigures = {
    traceId: TRACE_ID.test(traceId) ? traceId : null,
    skill,
    startedAt: Date.now(),
    firstWordAt: null,
    endedAt: null,
    status: 'RUNNING',
  }
  // The map holds the same object that the functions below change, so a trace requested in the
  // middle of an answer shows its state so far.
  figures(world).set(questionId, figure)
  return {
    speaks() {
      // Only the first call counts; later ones leave the time as it is.
      figure.firstWordAt ??= Date.now()
    },
    ends(status: TraceStatus) {
      figure.endedAt = Date.now()
      figure.status = status
    },
  }
}

// ---- A turn ----

interface TracedTurn {
  traceId: string
  conversation: Conversation
  messages: readonly MessageRecord[]
  /** All earlier messages of the conversation */
  before: readonly MessageRecord[]
  figure: TurnFigures | undefined
}

/** If turns of a conversation share a trace id, the later ones get a number: abc, abc.2 */
function turnsOf(world: World, conversation: Conversation): TracedTurn[] {
  const { id, messages } = conversation
  // The places of the questions. Messages before the first question would belong to no turn.
  const starts = messages.flatMap(({ role }, place) => (role === 'USER' ? place : []))
  const given = new Map<string, number>()
  return starts.map((from, number) => {
    const figure = figures(world).get(messages[from]!.id!)
    // The second question of conversation 7 becomes `turn-7-2` if its page sent no usable id.
    const asked = figure?.traceId ?? `turn-${id}-${number + 1}`
    // The suffix depends on the turns before it, so ids must be worked out over the whole
    // conversation, before any filter.
    const times = (given.get(asked) ?? 0) + 1
    given.set(asked, times)
    return {
      traceId: times > 1 ? `${asked}.${times}` : asked,
      conversation,
      messages: messages.slice(from, starts[number + 1]),
      before: messages.slice(0, from),
      figure,
    }
  })
}

/** About two tokens for three characters */
const tokensIn = (messages: readonly MessageRecord[]) =>
  Math.ceil((messages.reduce((sum, message) => sum + JSON.stringify(message).length, 0) * 2) / 3)

function statusOf({ figure, messages }: TracedTurn): TraceStatus {
  // Turns from the made-up earlier conversations have no figure, as their messages got new ids
  // when they were copied. Their status is read from the messages: a question with nothing after
  // it counts as FAILED.
  if (figure) return figure.status
  if (messages.some(({ stopped }) => stopped)) return 'CANCELLED'
  return messages.length > 1 ? 'COMPLETED' : 'FAILED'
}

const summaryOf = (turn: TracedTurn, roundNumber: number): TraceSummary => ({
  traceId: turn.traceId,
  conversationId: turn.conversation.id,
  startedAt: turn.messages[0]!.createdAt ?? turn.conversation.createdAt,
  status: statusOf(turn),
  requestMessage: turn.messages[0]!.content ?? '',
  skillName: turn.figure?.skill ?? null,
  roundNumber,
})

const ownerOf = (world: World, { userId }: Conversation) => {
  const owner = people(world).get(userId)
  return {
    ownerUserId: userId,
    ownerNameSnapshot: owner?.nickname ?? null,
    ownerEmailSnapshot: owner?.email ?? null,
  }
}

/**
 * Null while the answer is still running, as well as for turns without figures.
 */
const spanOf = ({ figure }: TracedTurn) => (figure?.endedAt ? figure.endedAt - figure.startedAt : null)
/**
 * Null means that nothing is known, which differs from 0: `[null, 1200]` gives 1200, `[null,
 * null]` gives null.
 */
const sumOrNull = (values: readonly (number | null)[]) =>
  values.every((value) => value === null)
    ? null
    : values.reduce<number>((sum, value) => sum + (value ?? 0), 0)
/**
 * The coach gets the earlier messages again with each question, so they count again in each turn,
 * and the total of a conversation grows faster than its text.
 */
const tokensOf = (turn: TracedTurn) => (turn.figure ? tokensIn(turn.before) + tokensIn(turn.messages) : null)

/**
 * The conversations with matching turns, the latest first. Only these turns are listed and counted, but tokens and
 * durations are those of the whole conversation.
 */
export function tracedConversations(
  world: World,
  { traceId = '', status = '' }: { traceId?: string; status?: string },
) {
  // An empty filter matches everything. The trace id is compared by its beginning, so `abc` also
  // finds `abc.2`.
  const isWanted = (trace: TraceSummary) =>
    (!traceId || trace.traceId.startsWith(traceId)) && (!status || trace.status === status)
  return [...people(world).keys()]
    .flatMap((userId) => conversationsOf(world, userId))
    .sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1))
    .flatMap((conversation) => {
      const turns = turnsOf(world, conversation)
      // Rounds are numbered before filtering, so a turn keeps its place in the conversation even
      // if the ones before it are left out.
      const traces = turns.map((turn, place) => summaryOf(turn, place + 1)).filter(isWanted)
      if (!traces.length) return []
      const countOf = (wanted: TraceStatus) => traces.filter((trace) => trace.status === wanted).length
      return {
        conversationId: conversation.id,
        title: conversation.title,
        ...ownerOf(world, conversation),
        firstTraceAt: traces[0]!.startedAt,
        lastTraceAt: traces.at(-1)!.startedAt,
        traceCount: traces.length,
        completedCount: countOf('COMPLETED'),
        runningCount: countOf('RUNNING'),
        failedCount: countOf('FAILED'),
        cancelledCount: countOf('CANCELLED'),
        totalTokens: sumOrNull(turns.map(tokensOf)),
        totalDurationMs: sumOrNull(turns.map(spanOf)),
        statisticsComplete: turns.every(({ figure }) => figure),
        traces,
      }
    })
}

// ---- One turn in full ----

const read = (text: string | null | undefined): unknown => {
  // Missing text is parsed as an empty string, which throws, so null and undefined come back
  // unchanged, as does text that isn't JSON.
  try {
    return JSON.parse(text ?? '')
  } catch {
    return text
  }
}

function eventsOf({ messages, before, conversation }: TracedTurn): TraceEvent[] {
  const events: Omit<TraceEvent, 'sequence'>[] = []
  // A question or a tool result gives one event. An assistant message gives an AI_INTERACTION,
  // followed by its tool calls or, if it has none, by the ASSISTANT_MESSAGE.
  for (const [place, message] of messages.entries()) {
    const { role, content, toolCalls, toolName, createdAt, id } = message
    const add = (eventType: string, more: Partial<TraceEvent> = {}) =>
      events.push({ eventType, occurredAt: createdAt ?? null, ...more })
    if (role === 'USER') add('USER_MESSAGE', { content })
    else if (role === 'TOOL') {
      const isSearch = toolName === 'retrieveTrainingKnowledge'
      add(isSearch ? 'RAG_RETRIEVAL' : 'TOOL_RESULT', { toolName, payloadJson: { result: read(content) } })
    } else {
      // One request to the model, rebuilt from the messages: its input is all that was said
      // before, in earlier turns and in this one. If the turn has two assistant messages, they are
      // numbered 1 and 2 of 2.
      const exchange = {
        interactionIndex: events.filter(({ eventType }) => eventType === 'AI_INTERACTION').length + 1,
        interactionCount: messages.filter((one) => one.role === 'ASSISTANT').length,
        agent: 'orv_coach',
        inputMessages: [...before, ...messages.slice(0, place)].map((one) => ({
          role: one.role.toLowerCase(),
          content: one.content,
        })),
        outputMessage: { role: 'assistant', content, toolCalls },
        nextInteractions: [],
      }
      add('AI_INTERACTION', { payloadJson: { agentPayload: { rawEvent: { payload: exchange } } } })
      for (const { name, arguments: settings } of toolCalls ?? [])
        add('TOOL_CALL', { toolName: name, payloadJson: { arguments: read(settings) } })
      // Feedback is stored by message id, and it is shown only with a message that calls no tools.
      const feedback = id && conversation.feedback.get(id)
      if (!toolCalls?.length) add('ASSISTANT_MESSAGE', { content, ...(feedback && { feedback }) })
    }
  }
  return events.map((event, sequence) => ({ ...event, sequence: sequence + 1 }))
}

/**
 * Generated ids and suffixes aren't stored anywhere, so the turns of all people are rebuilt until
 * one matches. For a runner whose list hasn't been used yet, this also makes up the earlier
 * conversations.
 */
const turnWithId = (world: World, traceId: string): TracedTurn | undefined =>
  [...people(world).keys()]
    .flatMap((userId) => conversationsOf(world, userId))
    .flatMap((conversation) => turnsOf(world, conversation))
    .find((turn) => turn.traceId === traceId)

export function traceWithId(world: World, traceId: string): TraceDetail | undefined {
  const turn = turnWithId(world, traceId)
  if (!turn) return
  const { figure, conversation, before, messages } = turn
  // Messages that call tools are steps on the way; the last one without calls is the answer. There
  // may be none yet, and then the final output is null.
  const answer = messages.filter(({ role, toolCalls }) => role === 'ASSISTANT' && !toolCalls?.length).at(-1)
  return {
    traceId,
    conversationId: conversation.id,
    events: eventsOf(turn),
    totalPromptTokens: figure ? tokensIn([...before, messages[0]!]) : null,
    totalCompletionTokens: figure ? tokensIn(messages.slice(1)) : null,
    totalTokens: tokensOf(turn),
    totalCachedTokens: figure ? tokensIn(before) : null,
    auxiliaryModelCallCount: null,
    auxiliaryTotalTokens: null,
    auxiliaryLatencyMs: null,
    durationMs: spanOf(turn),
    timeToFirstOutputMs: figure?.firstWordAt ? figure.firstWordAt - figure.startedAt : null,
    finalProviderOutput: answer ? { role: 'assistant', content: answer.content } : null,
  }
}

/** All turns whose trace id begins with `traceId`, as files for an archive */
export function artifactsOf(world: World, traceId: string) {
  // Takes the ids from the filtered lists, then looks up each turn in full. If nothing matches,
  // the result is an empty list of files with a warning, not an error.
  const traces = tracedConversations(world, { traceId }).flatMap(({ traces: found }) => found)
  return {
    traceId,
    serviceName: 'backend',
    files: traces.map((trace) => ({
      name: `backend/${trace.traceId}.json`,
      content: `${JSON.stringify(traceWithId(world, trace.traceId), null, 2)}\n`,
    })),
    missingFiles: [],
    warnings: traces.length ? [] : ['trace-not-found'],
  }
}
