import type { ChatMessage } from '@/lib/api/coach'
import { isToolPlumbingMessage, isUserMessage } from '../conversation/records'
import { withoutRepeatedFigures } from '../cards/chart/placed'
import type { StreamingToolCall } from '../conversation/turn'
import { completedCallsOf, toolResultOf } from '../process/tool-result'
import { isPrivateTool } from '../process/tools'
import { CARDS, findCard, type CardData, type CardKind } from './cards'

/** Divides a conversation into turns: a question, and everything until the next one. */

export interface TurnCard extends Pick<CardKind, 'card' | 'asks'> {
  key: string
  data: CardData
}

export interface Turn {
  key: string
  /** Null if the coach spoke unasked, or if the question isn't loaded */
  question: ChatMessage | null
  /** What the coach said, usually in one message */
  replies: readonly ChatMessage[]
  cards: readonly TurnCard[]
  /** The tools' calls and results */
  work: readonly ChatMessage[]
  /** All messages of the turn, except system messages */
  messages: readonly ChatMessage[]
}

/** A reply without text counts only if it was stopped. */
const isReply = (message: ChatMessage) =>
  message.role === 'assistant' &&
  !isToolPlumbingMessage(message) &&
  (message.content.trim() !== '' || message.stopped === true)

function cardOf(message: ChatMessage, kinds: readonly CardKind[]): TurnCard | null {
  const tool = message.toolName ?? ''
  if (message.role !== 'tool' || isPrivateTool(tool)) return null
  const found = findCard(toolResultOf(message), tool, kinds)
  return found && { key: message.id ?? message.toolCallId ?? tool, ...found }
}

/** The cards of an answer that is arriving: its text may refer to them already. */
export const cardsOfCalls = (calls: readonly StreamingToolCall[]): TurnCard[] =>
  withoutRepeatedFigures(
    completedCallsOf(calls).flatMap(({ callId, tool, result }) => {
      const found = isPrivateTool(tool) ? null : findCard(result, tool)
      return found ? { key: callId, ...found } : []
    }),
  )

const keyOf = ([first]: readonly ChatMessage[], index: number) => first?.id ?? `turn-${index}`

function toTurn(
  messages: readonly ChatMessage[],
  index: number,
  kinds: readonly CardKind[],
  shown: ReadonlySet<string>,
): Turn {
  const first = messages[0]!
  return {
    key: keyOf(messages, index),
    question: isUserMessage(first) ? first : null,
    replies: messages.filter(isReply),
    cards: withoutRepeatedFigures(messages.flatMap((message) => cardOf(message, kinds) ?? [])).map((card) =>
      shown.has(card.data.once ?? '') ? { ...card, data: { ...card.data, isRepeated: true } } : card,
    ),
    work: messages.filter(({ role, toolCalls }) => role === 'tool' || toolCalls?.length),
    messages,
  }
}

/** After a conversation was read again, unchanged messages may be new objects with the same content. */
const isSame = (one: ChatMessage, other: ChatMessage | undefined) =>
  one === other ||
  (one.id !== undefined &&
    one.id === other?.id &&
    one.content === other.content &&
    one.stopped === other.stopped &&
    one.createdAt === other.createdAt &&
    one.replyChips?.length === other.replyChips?.length)

const isUnchanged = (turn: Turn | undefined, messages: readonly ChatMessage[]): turn is Turn =>
  turn?.messages.length === messages.length && turn.messages.every((known, at) => isSame(known, messages[at]))

/** Unchanged turns stay the same objects, so that they aren't rendered again. */
export function buildTurns(
  messages: readonly ChatMessage[],
  before: readonly Turn[] = [],
  kinds = CARDS,
): Turn[] {
  const groups: ChatMessage[][] = []
  for (const message of messages) {
    if (message.role === 'system') continue
    if (isUserMessage(message) || !groups.length) groups.push([])
    groups.at(-1)!.push(message)
  }
  const shown = new Set<string>()
  // By key, because loading older turns shifts the positions
  const known = new Map(before.map((turn) => [turn.key, turn]))
  return groups.map((group, index) => {
    const former = known.get(keyOf(group, index))
    const turn = isUnchanged(former, group) ? former : toTurn(group, index, kinds, shown)
    for (const { data } of turn.cards) if (data.once) shown.add(data.once)
    return turn
  })
}

// ---- Asking a question again ----

export type RetryReason = 'failed' | 'empty'

/** Null if the coach has answered or sent a card, or if there is no question to ask again */
export function retryReasonOf({ question, replies, cards }: Turn): RetryReason | null {
  if (!question?.id || cards.length) return null
  if (replies.some(({ localOnly }) => localOnly)) return 'failed'
  return replies.some(({ content }) => content.trim()) ? null : 'empty'
}
