import { isRecord, recordsIn } from '@/lib/checks'
import { newClientId } from '@/lib/telemetry/view-load'
import { attachmentsOf, type Attachment } from './attachments'

/** What the runner wrote and the service doesn't hold yet: it stays here until it is known to have arrived. */

/** A conversation adds what else goes with its messages. */
export interface Send {
  id: string
  text: string
  attachments: readonly Attachment[]
  /** It went out, and no answer came. */
  isTried?: true
}

export interface SendQueue<S extends Send = Send> {
  /** In the order in which they go out */
  items: readonly S[]
  /** Nothing goes out by itself. */
  held: boolean
}

/** Of one conversation */
export interface Outbox<S extends Send = Send> extends SendQueue<S> {
  /** On their way; no answer has told yet that they arrived */
  asked: readonly S[]
  /**
   * In the composer again, without anybody knowing whether they arrived: sent once more, they are the same. Whatever
   * leaves here has arrived, or is on its way.
   */
  returned: readonly S[]
  /** Uploaded for the next message */
  images: readonly Attachment[]
}

/** For new questions only: what comes back from a failed attempt always has room. */
export const QUEUE_LIMIT = 5
export const EMPTY_OUTBOX: Outbox<never> = { items: [], held: false, asked: [], returned: [], images: [] }

/** The same each time it is sent: what arrived twice is one message. */
export const messageIdOf = ({ id }: Pick<Send, 'id'>) => `msg_${id.replace(/^q_/, '')}`

const isOther =
  ({ id }: { id: unknown }) =>
  (one: { id: unknown }) =>
    one.id !== id

const settled = <S extends Send>(box: Outbox<S>): Outbox<S> =>
  box.items.length ? box : { ...box, held: false }

export const withoutSend = <S extends Send>(box: Outbox<S>, item: S): Outbox<S> =>
  settled({ ...box, items: box.items.filter(isOther(item)), asked: box.asked.filter(isOther(item)) })

/** It leaves; from now on only the service's answer takes it off. */
export const leaving = <S extends Send>(box: Outbox<S>, item: S): Outbox<S> => {
  const { asked, returned, ...rest } = withoutSend(box, item)
  return { ...rest, asked: [...asked, item], returned: returned.filter(isOther(item)) }
}

/** It never arrived: it stands first again, and waits for the runner. */
export const cameBack = <S extends Send>(box: Outbox<S>, item: S): Outbox<S> => {
  const { items, ...rest } = withoutSend(box, item)
  return { ...rest, items: [{ ...item, isTried: true }, ...items], held: true }
}

/** Into the composer again, with its pictures */
export const takenBack = <S extends Send>(box: Outbox<S>, item: S): Outbox<S> => {
  const { returned, ...rest } = withImages(withoutSend(box, item), item.attachments)
  return { ...rest, returned: item.isTried ? [...returned.filter(isOther(item)), item] : returned }
}

const picturesOf = ({ attachments }: Pick<Send, 'attachments'>) => attachments.map(({ id }) => id).join()

/** Under its old id where the same words with the same pictures went out before */
export function newSend<S extends Send>(box: Outbox<S>, item: Omit<S, 'id' | 'isTried'>): S {
  const before = box.returned.find(
    (one) => one.text.trim() === item.text.trim() && picturesOf(one) === picturesOf(item),
  )
  return { ...item, id: before?.id ?? `q_${newClientId()}` } as S
}

export const withImages = <S extends Send>(box: Outbox<S>, images: readonly Attachment[]): Outbox<S> => ({
  ...box,
  images: [...images.filter(({ id }) => box.images.every((one) => one.id !== id)), ...box.images],
})

/** How an answer ended. After a cut-in the next one is on its way. */
export type Outcome = 'completed' | 'failed' | 'canceled' | 'cut-in'

/** Whatever went wrong, the runner sees it before more goes out. */
export const afterTurn = <S extends Send>(box: Outbox<S>, outcome: Outcome): Outbox<S> =>
  outcome === 'failed' || outcome === 'canceled' ? settled({ ...box, held: true }) : box

/** The service's word about what came back: some of it had arrived. */
export function settleReturned<S extends Send>(
  box: Outbox<S>,
  messages: readonly { id?: string }[],
): Outbox<S> {
  const ids = new Set(messages.map(({ id }) => id))
  const returned = box.returned.filter((item) => !ids.has(messageIdOf(item)))
  return returned.length === box.returned.length ? box : { ...box, returned }
}

/** The service's word about what another page, or a stopped answer, had left on its way */
export function settleAsked<S extends Send>(box: Outbox<S>, messages: readonly { id?: string }[]): Outbox<S> {
  const ids = new Set(messages.map(({ id }) => id))
  return box.asked.reduceRight(
    (rest, item) => (ids.has(messageIdOf(item)) ? withoutSend(rest, item) : cameBack(rest, item)),
    box,
  )
}

// ---- Stored ----

/** Whatever else goes with them is as it was written. */
const sendsOf = <S extends Send>(value: unknown): S[] =>
  recordsIn(value).flatMap((item) =>
    typeof item.id === 'string' && typeof item.text === 'string' && Array.isArray(item.attachments)
      ? ({ ...item, attachments: attachmentsOf(item.attachments) } as unknown as S)
      : [],
  )

export function readOutbox<S extends Send>(stored: unknown): Outbox<S> {
  if (!isRecord(stored)) return EMPTY_OUTBOX
  return settled({
    items: sendsOf<S>(stored.items),
    held: stored.held === true,
    asked: sendsOf<S>(stored.asked),
    returned: sendsOf<S>(stored.returned),
    images: attachmentsOf(stored.images),
  })
}

export const isEmpty = ({ items, asked, returned, images }: Outbox) =>
  [items, asked, returned, images].every(({ length }) => !length)
