import type { ChatMessage } from '@/lib/api/coach'
import { isToolPlumbingMessage, isUserMessage } from '../conversation/records'
import { withFiguresOnce } from '../cards/chart/placed'
import { toolResultOf } from '../process/tool-result'
import { isPrivateTool } from '../process/tools'
import { CARDS, findCard, type CardData, type CardKind } from './cards'

/** A conversation as one reads it: a question, and everything that came of it. */

export interface TurnCard extends Pick<CardKind, 'card' | 'asks'> {
  key: string
  data: CardData
}

export interface Turn {
  key: string
  /** Null for what the coach said unasked */
  question: ChatMessage | null
  /** What the coach said, mostly once */
  replies: readonly ChatMessage[]
  cards: readonly TurnCard[]
  /** The tools' calls and results */
  work: readonly ChatMessage[]
  /** All of it, to tell whether anything is new */
  messages: readonly ChatMessage[]
}

/** A blank answer counts only as one that was cut off. */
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

const keyOf = ([first]: readonly ChatMessage[], place: number) => first?.id ?? `turn-${place}`

function toTurn(
  messages: readonly ChatMessage[],
  place: number,
  kinds: readonly CardKind[],
  shown: ReadonlySet<string>,
): Turn {
  const first = messages[0]!
  return {
    key: keyOf(messages, place),
    question: isUserMessage(first) ? first : null,
    replies: messages.filter(isReply),
    cards: withFiguresOnce(messages.flatMap((message) => cardOf(message, kinds) ?? [])).map((card) =>
      shown.has(card.data.once ?? '') ? { ...card, data: { ...card.data, isRepeated: true } } : card,
    ),
    work: messages.filter(({ role, toolCalls }) => role === 'tool' || toolCalls?.length),
    messages,
  }
}

/** A reloaded conversation has new objects that say the same. */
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

/** Turns in which nothing is new stay the same objects, so that nobody draws them again. */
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
  // Older ones may have come before them.
  const known = new Map(before.map((turn) => [turn.key, turn]))
  return groups.map((group, place) => {
    const former = known.get(keyOf(group, place))
    const turn = isUnchanged(former, group) ? former : toTurn(group, place, kinds, shown)
    for (const { data } of turn.cards) if (data.once) shown.add(data.once)
    return turn
  })
}

// ---- A turn that is to be asked again ----

export type RetryReason = 'failed' | 'empty'

/** Null where the coach has answered or handed something over, and for a question that the service doesn't know yet */
export function retryReasonOf({ question, replies, cards }: Turn): RetryReason | null {
  if (!question?.id || cards.length) return null
  if (replies.some(({ localOnly }) => localOnly)) return 'failed'
  return replies.some(({ content }) => content.trim()) ? null : 'empty'
}
