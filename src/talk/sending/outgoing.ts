import type { ChatAttachment, DirectMessage, MediaType, MessageKind } from '@/lib/api/talk'
import type { OutboxEntry } from '@/lib/outbox'

/** What the runner says: composer, pickers and dialogs give it, the outbox of its conversation takes it. */
export interface OutgoingMessage {
  kind: MessageKind
  /** For the service, as they are */
  fields: Readonly<Record<string, unknown>>
  files?: readonly OutgoingFile[]
  /** What its row shows besides until the service's copy is here */
  shown?: Readonly<Partial<DirectMessage> & Record<string, unknown>>
}

export interface OutgoingFile {
  file: File
  mediaType: MediaType
  durationMs?: number
}

/** As it waits: the files lie beside it, under their ids. */
export interface QueuedMessage extends Omit<OutgoingMessage, 'files'> {
  talkId: number
  clientRequestId: string
  files: readonly QueuedFile[]
}

export interface QueuedFile extends Pick<
  ChatAttachment,
  'mediaType' | 'fileName' | 'contentType' | 'sizeBytes' | 'durationMs'
> {
  id: string
}

/** Said here, and not with the service yet */
export interface UnsentMessage {
  clientRequestId: string
  at: number
  queued: QueuedMessage
  /** The service refused it; `problem` says why. */
  isFailed: boolean
  problem: string
  /** As a bubble takes it */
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
      attachments: files.map(({ id, ...file }, place) => ({
        ...file,
        id: -at - place - 1,
        localUrl: urlOf(id),
      })),
      ...shown,
    },
  }
}
