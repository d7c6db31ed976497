import { isRecord, recordsIn } from '@/lib/checks'
import { newClientId } from '@/lib/telemetry/view-load'
import { attachmentsOf, type Attachment } from './attachments'

/** Messages that the runner wrote, kept on this device until the service is known to have them */

/** The fields that the queue needs; callers add their own. */
export interface QueuedQuestion {
  id: string
  text: string
  attachments: readonly Attachment[]
  /** It was sent, but isn't known to have arrived. */
  isTried?: true
}

export interface SendQueue<S extends QueuedQuestion = QueuedQuestion> {
  /** In the order in which they go out */
  items: readonly S[]
  /** Nothing in the queue is sent until the runner says so. */
  held: boolean
}

/** Everything that waits on this device in one conversation */
export interface Outbox<S extends QueuedQuestion = QueuedQuestion> extends SendQueue<S> {
  /** Sent, but not known to have arrived */
  asked: readonly S[]
  /**
   * Back in the composer, though they may have arrived. If they are sent again unchanged, they keep their ids, so that
   * none is stored twice.
   */
  returned: readonly S[]
  /** Uploaded for the next message */
  images: readonly Attachment[]
}

/** For new questions only: what comes back from a failed attempt always has room. */
export const QUEUE_LIMIT = 5
export const EMPTY_OUTBOX: Outbox<never> = { items: [], held: false, asked: [], returned: [], images: [] }

/** Every attempt sends the same id, so that a message that arrives twice is stored once. */
export const messageIdOf = ({ id }: Pick<QueuedQuestion, 'id'>) => `msg_${id.replace(/^q_/, '')}`

const isOther =
  ({ id }: { id: unknown }) =>
  (one: { id: unknown }) =>
    one.id !== id

const releaseIfEmpty = <S extends QueuedQuestion>(box: Outbox<S>): Outbox<S> =>
  box.items.length ? box : { ...box, held: false }

export const withoutQuestion = <S extends QueuedQuestion>(box: Outbox<S>, item: S): Outbox<S> =>
  releaseIfEmpty({ ...box, items: box.items.filter(isOther(item)), asked: box.asked.filter(isOther(item)) })

/** Moves the question to `asked`, where it stays until the service has it or it returns to the queue. */
export const markSent = <S extends QueuedQuestion>(box: Outbox<S>, item: S): Outbox<S> => {
  const { asked, returned, ...rest } = withoutQuestion(box, item)
  return { ...rest, asked: [...asked, item], returned: returned.filter(isOther(item)) }
}

/** Puts a question back at the front of the queue, as it may not have arrived. The queue then waits for the runner. */
export const returnToQueue = <S extends QueuedQuestion>(box: Outbox<S>, item: S): Outbox<S> => {
  const { items, ...rest } = withoutQuestion(box, item)
  return { ...rest, items: [{ ...item, isTried: true }, ...items], held: true }
}

/** Takes a question out of the queue and returns its pictures to the composer; the caller returns the text. */
export const returnToComposer = <S extends QueuedQuestion>(box: Outbox<S>, item: S): Outbox<S> => {
  const { returned, ...rest } = withImages(withoutQuestion(box, item), item.attachments)
  return { ...rest, returned: item.isTried ? [...returned.filter(isOther(item)), item] : returned }
}

const picturesOf = ({ attachments }: Pick<QueuedQuestion, 'attachments'>) =>
  attachments.map(({ id }) => id).join()

/** Reuses the id of a returned question if text and pictures are the same. */
export function newQueuedQuestion<S extends QueuedQuestion>(
  box: Outbox<S>,
  item: Omit<S, 'id' | 'isTried'>,
): S {
  const before = box.returned.find(
    (one) => one.text.trim() === item.text.trim() && picturesOf(one) === picturesOf(item),
  )
  return { ...item, id: before?.id ?? `q_${newClientId()}` } as S
}

export const withImages = <S extends QueuedQuestion>(
  box: Outbox<S>,
  images: readonly Attachment[],
): Outbox<S> => ({
  ...box,
  images: [...images.filter(({ id }) => box.images.every((one) => one.id !== id)), ...box.images],
})

/** How an answer ended. `cut-in`: the next question has interrupted it, and is being sent. */
export type Outcome = 'completed' | 'failed' | 'canceled' | 'cut-in'

/** After a failure or a stop, the queue waits for the runner. */
export const afterTurn = <S extends QueuedQuestion>(box: Outbox<S>, outcome: Outcome): Outbox<S> =>
  outcome === 'failed' || outcome === 'canceled' ? releaseIfEmpty({ ...box, held: true }) : box

/** Removes the returned messages that have arrived after all. */
export function removeArrivedFromReturned<S extends QueuedQuestion>(
  box: Outbox<S>,
  messages: readonly { id?: string }[],
): Outbox<S> {
  const ids = new Set(messages.map(({ id }) => id))
  const returned = box.returned.filter((item) => !ids.has(messageIdOf(item)))
  return returned.length === box.returned.length ? box : { ...box, returned }
}

/**
 * Sorts out the messages that a closed page or a stopped answer has left in `asked`: those that arrived are removed,
 * the others go back to the queue.
 */
export function requeueLostQuestions<S extends QueuedQuestion>(
  box: Outbox<S>,
  messages: readonly { id?: string }[],
): Outbox<S> {
  const ids = new Set(messages.map(({ id }) => id))
  return box.asked.reduceRight(
    (rest, item) => (ids.has(messageIdOf(item)) ? withoutQuestion(rest, item) : returnToQueue(rest, item)),
    box,
  )
}

// ---- Stored ----

/** Only the common fields are checked. */
const sendsOf = <S extends QueuedQuestion>(value: unknown): S[] =>
  recordsIn(value).flatMap((item) =>
    typeof item.id === 'string' && typeof item.text === 'string' && Array.isArray(item.attachments)
      ? ({ ...item, attachments: attachmentsOf(item.attachments) } as unknown as S)
      : [],
  )

export function readOutbox<S extends QueuedQuestion>(stored: unknown): Outbox<S> {
  if (!isRecord(stored)) return EMPTY_OUTBOX
  return releaseIfEmpty({
    items: sendsOf<S>(stored.items),
    held: stored.held === true,
    asked: sendsOf<S>(stored.asked),
    returned: sendsOf<S>(stored.returned),
    images: attachmentsOf(stored.images),
  })
}

export const isEmpty = ({ items, asked, returned, images }: Outbox) =>
  [items, asked, returned, images].every(({ length }) => !length)
