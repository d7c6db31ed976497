import type { ChatAttachment, ChatMessage } from '@/lib/api/chat'
import type { ChatTurnRequest } from '@/lib/api/chat-stream'
import { isRecord, recordsIn } from '@/lib/checks'
import { newClientId } from '@/lib/telemetry/view-load'
import { attachmentsOf } from './records'

/** What the runner wrote and the service doesn't hold yet: it stays here until it is known to have arrived. */

/** What goes with a question beside its text */
export type TurnOptions = Partial<
  Pick<
    ChatTurnRequest,
    'skill' | 'depth' | 'quotedSource' | 'routingMode' | 'originVisualKind' | 'sourceScope' | 'focusSourceId'
  >
> & { formAnswer?: ChatMessage['formAnswer'] }

export interface QueuedSend extends TurnOptions {
  id: string
  text: string
  attachments: readonly ChatAttachment[]
}

export interface SendQueue {
  /** In the order in which they go out */
  items: readonly QueuedSend[]
  /** Nothing goes out by itself. */
  held: boolean
}

/** Of one conversation */
export interface Outbox extends SendQueue {
  /** On their way; no answer has told yet that they arrived */
  asked: readonly QueuedSend[]
  /** Uploaded for the next message */
  images: readonly ChatAttachment[]
}

export const QUEUE_LIMIT = 5
export const EMPTY_OUTBOX: Outbox = { items: [], held: false, asked: [], images: [] }

export const newSend = (
  text: string,
  attachments: readonly ChatAttachment[],
  options: TurnOptions = {},
): QueuedSend => ({ ...options, id: `q_${newClientId()}`, text, attachments })

/** The same each time it is sent: what arrived twice is one question. */
export const messageIdOf = ({ id }: QueuedSend) => `msg_${id.replace(/^q_/, '')}`

const isOther =
  ({ id }: { id: unknown }) =>
  (one: { id: unknown }) =>
    one.id !== id

const settled = (box: Outbox): Outbox => (box.items.length ? box : { ...box, held: false })

export const withoutSend = (box: Outbox, item: QueuedSend): Outbox =>
  settled({ ...box, items: box.items.filter(isOther(item)), asked: box.asked.filter(isOther(item)) })

/** It leaves; from now on only the service's answer takes it off. */
export const leaving = (box: Outbox, item: QueuedSend): Outbox => {
  const { asked, ...rest } = withoutSend(box, item)
  return { ...rest, asked: [...asked, item] }
}

/** It never arrived: it stands first again, and waits for the runner. */
export const cameBack = (box: Outbox, item: QueuedSend): Outbox => {
  const { items, ...rest } = withoutSend(box, item)
  return { ...rest, items: [item, ...items], held: true }
}

export const withImages = (box: Outbox, images: readonly ChatAttachment[]): Outbox => ({
  ...box,
  images: [...images.filter(({ id }) => box.images.every((one) => one.id !== id)), ...box.images],
})

/** How a turn ended. After a cut-in the next one is on its way. */
export type Outcome = 'completed' | 'failed' | 'canceled' | 'cut-in'

/** Whatever went wrong, the runner sees it before more goes out. */
export const afterTurn = (box: Outbox, outcome: Outcome): Outbox =>
  outcome === 'failed' || outcome === 'canceled' ? settled({ ...box, held: true }) : box

/** The service's word about what another page, or a stopped turn, had left on its way */
export function settleAsked(box: Outbox, messages: readonly ChatMessage[]): Outbox {
  const ids = new Set(messages.map(({ id }) => id))
  return box.asked.reduceRight(
    (rest, item) => (ids.has(messageIdOf(item)) ? withoutSend(rest, item) : cameBack(rest, item)),
    box,
  )
}

// ---- Stored ----

const sendsOf = (value: unknown): QueuedSend[] =>
  recordsIn(value).flatMap((item) =>
    typeof item.id === 'string' && typeof item.text === 'string' && Array.isArray(item.attachments)
      ? { ...item, id: item.id, text: item.text, attachments: attachmentsOf(item.attachments) }
      : [],
  )

export type Outboxes = Readonly<Record<string, Outbox>>

export function readOutboxes(stored: unknown): Outboxes {
  const boxes = Object.entries(isRecord(stored) ? stored : {}).flatMap(([chatId, box]) => {
    if (!isRecord(box) || !Number.isFinite(Number(chatId))) return []
    const items = sendsOf(box.items).slice(0, QUEUE_LIMIT)
    const read = {
      items,
      held: box.held === true,
      asked: sendsOf(box.asked),
      images: attachmentsOf(box.images),
    }
    return [[chatId, settled(read)] as const]
  })
  return Object.fromEntries(boxes)
}

/** An empty one leaves no trace. */
export function withOutbox(boxes: Outboxes, chatId: number, box: Outbox): Outboxes {
  const { [chatId]: _before, ...others } = boxes
  const isEmpty = !box.items.length && !box.asked.length && !box.images.length
  return isEmpty ? others : { ...others, [chatId]: box }
}
