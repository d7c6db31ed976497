/*
 * Turns stored traces into what a viewer can show. Single turns are gathered into conversations
 * with running counts, and each event of a trace can be asked for the exchanges between agents
 * that it holds. Those come either from the event itself or, for a job's result, from the logs
 * inside it. The rest gives labels and figures, with a dash or a general label where a value is
 * missing or unknown. Nothing here keeps state between calls.
 */
import type { TraceConversation, TraceDetail, TraceEntry, TraceEvent, TraceStatus } from '@/lib/api/ai-traces'
import { isRecord, listOrEmpty } from '@/lib/checks'

/** How the coach arrived at his answers, as the service has stored it */

// ---- Conversations ----

const COUNTS: Record<TraceStatus, 'completedCount' | 'runningCount' | 'failedCount' | 'cancelledCount'> = {
  COMPLETED: 'completedCount',
  RUNNING: 'runningCount',
  FAILED: 'failedCount',
  CANCELLED: 'cancelledCount',
}

/** Groups single turns into conversations, in order of appearance. Whole conversations stay as they are. */
export function groupTracesByConversation(entries: readonly (TraceEntry | null)[]): TraceConversation[] {
  // A `Map` keeps the place of a key that is set again, so a conversation stays where its first
  // entry stood, however often its group is replaced.
  const groups = new Map<number, TraceConversation>()
  for (const entry of entries) {
    if (!entry) continue
    const { conversationId } = entry
    // An entry with its own `traces` is a whole conversation. It replaces what was gathered under
    // the same ID, and keeps the counts it came with; only empty traces are dropped.
    if ('traces' in entry) {
      groups.set(conversationId, { ...entry, traces: entry.traces.filter(Boolean) })
      continue
    }
    if (!entry.traceId) continue
    const { ownerUserId, ownerNameSnapshot, ownerEmailSnapshot, startedAt, status } = entry
    // The first turn seen provides the owner and `firstTraceAt`. The totals stay `null` and the
    // statistics incomplete, since they aren't added up from single turns.
    const group = groups.get(conversationId) ?? {
      conversationId,
      title: `对话 #${conversationId}`,
      ownerUserId,
      ownerNameSnapshot,
      ownerEmailSnapshot,
      firstTraceAt: startedAt,
      traceCount: 0,
      completedCount: 0,
      runningCount: 0,
      failedCount: 0,
      cancelledCount: 0,
      totalTokens: null,
      totalDurationMs: null,
      statisticsComplete: false,
      traces: [],
    }
    // Also the round number of this turn, so rounds are counted in the order of the list: the
    // turns a and c of one conversation become 1 and 2, even with another conversation's turn
    // between them.
    const traceCount = group.traceCount + 1
    groups.set(conversationId, {
      ...group,
      traceCount,
      lastTraceAt: startedAt,
      [COUNTS[status]]: group[COUNTS[status]] + 1,
      traces: [...group.traces, { ...entry, roundNumber: traceCount }],
    })
  }
  return [...groups.values()]
}

// ---- What the coach's agents received and answered ----

interface ModelMessage {
  role?: string
  [more: string]: unknown
}
export interface AiInteraction {
  interactionIndex: number
  interactionCount: number
  agent: string
  inputMessages: readonly ModelMessage[]
  outputMessage: ModelMessage | null
  /** The agents to which the result was passed on */
  nextInteractions: readonly { agent: string; inputMessages: readonly ModelMessage[] }[]
}

/**
 * Which agents take over from which. Both the names and their order matter: `nextInteractions`
 * follows the order given here, and an agent without an entry hands on to nobody.
 */
const AGENT_HANDOFFS: Record<string, readonly string[] | undefined> = {
  adjustment_intent_classifier: ['scoped_session_editor'],
  interval_specialist: ['lead_performance_coach', 'lead_adjust_coach'],
  strength_specialist: ['lead_performance_coach'],
  recovery_specialist: ['lead_adjust_coach'],
  lead_performance_coach: ['final_decider'],
}

/**
 * Follows the path key by key and gives `undefined` as soon as a step isn't a record, so callers
 * needn't check each level of a payload.
 */
const within = (value: unknown, ...path: string[]): unknown =>
  path.reduce<unknown>((inner, key) => (isRecord(inner) ? inner[key] : undefined), value)

/**
 * Only a final message from the assistant counts as the output. Otherwise all messages are input,
 * and the output is `null`.
 */
const asExchange = (messages: readonly ModelMessage[]) =>
  messages.at(-1)?.role === 'assistant'
    ? { inputMessages: messages.slice(0, -1), outputMessage: messages.at(-1)! }
    : { inputMessages: messages, outputMessage: null }

const hasInteractions = ({ events }: TraceDetail) =>
  events.some(({ eventType }) => eventType === 'AI_INTERACTION')

/**
 * An `AI_INTERACTION` event holds one exchange, and a job's result holds a log for each agent. The
 * logs are read only if the trace has no `AI_INTERACTION` event, so that the two sources are never
 * mixed. Other events give an empty list.
 */
export function traceInteractions(
  trace: TraceDetail,
  { eventType, payloadJson }: TraceEvent,
): AiInteraction[] {
  if (eventType === 'AI_INTERACTION') {
    const exchange = within(payloadJson, 'agentPayload', 'rawEvent', 'payload')
    return isRecord(exchange) ? [exchange as unknown as AiInteraction] : []
  }
  if (eventType !== 'ASYNC_JOB_RESULT' || hasInteractions(trace)) return []
  const logs = listOrEmpty(within(payloadJson, 'resultJson', 'planResult', 'audit', 'logs'))
    .filter(isRecord)
    .filter(({ messages }) => Array.isArray(messages))
    .map(({ agent, messages }) => ({ agent: String(agent ?? ''), ...asExchange(messages as ModelMessage[]) }))
  // Index and count refer to the logs left after filtering. A successor is looked for only among
  // later logs, and the first match is taken. With the logs interval_specialist,
  // lead_adjust_coach, lead_performance_coach, the first has both others as successors and the
  // second has none.
  return logs.map((log, index) => ({
    ...log,
    interactionIndex: index + 1,
    interactionCount: logs.length,
    nextInteractions: (AGENT_HANDOFFS[log.agent] ?? []).flatMap(
      (next) => logs.slice(index + 1).find(({ agent }) => agent === next) ?? [],
    ),
  }))
}

// ---- Words and figures ----

const LABELS: Record<string, string> = {
  SUBAGENT_STARTED: '子代理开始',
  SUBAGENT_COMPLETED: '子代理结束',
  USER_MESSAGE: '用户请求',
  ASSISTANT_MESSAGE: '助手回复',
  TOOL_CALL: '工具调用',
  TOOL_RESULT: '工具结果',
  MODEL_STEP: '主模型步骤',
  SEMANTIC_ROUTING: '语义路由',
  ROUTING_ADJUDICATION: '路由复核',
  SUBJECT_BINDING: '权威对象绑定',
  CAPABILITY_DECISION: '能力决策',
  ROUTING_FALLBACK: '安全回退',
  RAG_RETRIEVAL: 'RAG 检索',
  HEALTH_SIGNAL: '健康信号',
  AI_INTERACTION: 'AI 具体交互',
  ASYNC_JOB_EVENT: 'Agent 执行详情',
  ASYNC_JOB_RESULT: 'Agent 最终结果',
}

/**
 * A subagent's steps and tools have labels of their own. Its other events, such as
 * `SUBAGENT_STARTED`, fall through to the general table, and a type that isn't there is shown by
 * its raw name.
 */
export function traceEventLabel({ eventType, payloadJson }: TraceEvent): string {
  const { subagent, role, childStep } = payloadJson ?? {}
  const isSpawning = role === 'parent-spawn'
  if (subagent) {
    if (eventType === 'MODEL_STEP') return '子代理模型步骤'
    if (eventType === 'TOOL_CALL')
      return isSpawning ? '父代理召唤子代理' : `子代理工具 · step ${childStep ?? '?'}`
    if (eventType === 'TOOL_RESULT') return isSpawning ? '子代理 brief' : '子代理结果'
  }
  return LABELS[eventType] ?? `扩展事件 · ${eventType}`
}

/**
 * Only a missing count becomes a dash; zero is shown as 0.
 */
export const countText = (count: number | null | undefined) => count?.toLocaleString('zh-CN') ?? '—'

export function spanText(ms: number | null | undefined): string {
  if (ms === null || ms === undefined) return '—'
  if (ms < 1000) return `${ms} ms`
  // One decimal below ten seconds, none from there on: 1000 gives “1.0 s”, 12,400 gives “12 s”.
  return `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`
}

const TIME = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const
export function timeText(moment: string | null | undefined): string {
  const time = new Date(moment ?? '')
  // A missing or unreadable moment gives an invalid date, whose time is `NaN`.
  return Number.isNaN(time.getTime()) ? '—' : time.toLocaleString('zh-CN', TIME)
}

export const jsonText = (value: unknown) => JSON.stringify(value, null, 2)
