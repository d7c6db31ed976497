import type { DirectMessage, MessageKind } from '@/lib/api/talk'
import type { OutboxEntry } from '@/lib/outbox'
import type { OutgoingFile, QueuedFile } from './files'
import type { MessageDraft } from './message-draft'

/** A message on its way to the outbox of its conversation */
export interface OutgoingMessage {
  kind: MessageKind
  /** Sent to the service unchanged */
  fields: Readonly<Record<string, unknown>>
  files?: readonly (OutgoingFile | QueuedFile)[]
  /** What it was made of, for a runner who doesn't send it after all */
  draft?: Partial<MessageDraft>
  /** What the message's row shows as well, until the service's copy has arrived */
  shown?: Readonly<Partial<DirectMessage> & Record<string, unknown>>
}

/** A message in the outbox. Its files are stored separately, under their ids. */
export interface QueuedMessage extends Omit<OutgoingMessage, 'files'> {
  talkId: number
  clientRequestId: string
  files: readonly QueuedFile[]
}

/** A message in the outbox, as its conversation shows it */
export interface UnsentMessage {
  clientRequestId: string
  at: number
  queued: QueuedMessage
  /** If so, the message is only sent again when the runner asks for it; `problem` says why it failed. */
  isFailed: boolean
  problem: string
  /** Shaped like a stored direct message */
  message: DirectMessage
}

export function unsentOf(
  { at, payload, problem }: OutboxEntry<QueuedMessage>,
  urlOf: (fileId: string) => string | undefined,
): UnsentMessage {
  const { clientRequestId, kind, fields, files, shown } = payload
  const isFailed = problem !== ''
  return {
    clientRequestId,
    at,
    queued: payload,
    isFailed,
    problem,
    message: {
      id: -at,
      senderId: 0,
      recipientId: payload.talkId,
      clientRequestId,
      mine: true,
      kind,
      body: typeof fields.body === 'string' ? fields.body : null,
      createdAt: new Date(at).toISOString(),
      pending: !isFailed,
      failed: isFailed,
      attachments: files.map(({ id, ...file }, index) => ({
        ...file,
        id: -at - index - 1,
        localUrl: urlOf(id),
      })),
      ...shown,
    },
  }
}
