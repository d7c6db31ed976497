import type { DirectMessage } from '@/lib/api/talk'
import { currentScreen, innerPages, type InnerPages } from '@/lib/navigation'
import { answerWith, dataOf, RefusedError, unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { defineOutboxKind, type OutboxDelivery, type OutboxKind } from '@/lib/outbox'
import { readStoredFile } from '@/lib/outbox/files'
import { onAccountChange } from '@/lib/session'
import { shallowReactive } from 'vue'
import { removeFiles, type OutgoingFile, type QueuedFile } from './files'
import type { QueuedMessage } from './outgoing'

export type { OutgoingMessage, UnsentMessage } from './outgoing'

/** How the messages of one kind of conversation reach the service */
export interface TalkDelivery<M> {
  upload: (
    talkId: number,
    file: OutgoingFile,
    onProgress: (share: number) => void,
  ) => Promise<ApiEnvelope<{ id: number }>>
  /** `body` is the message with its `clientRequestId` and, if files were uploaded, their `attachmentIds`. */
  post: (talkId: number, body: Record<string, unknown>) => Promise<ApiEnvelope<M>>
  /** A page of the messages before message `id`, the oldest first */
  readBefore: (talkId: number, id: number) => Promise<ApiEnvelope<{ messages: readonly M[] }>>
  /** Adds the stored message to the conversation. */
  onArrived: (talkId: number, message: M) => unknown
  /** The conversation's page within the groups */
  pageOf: (talkId: number) => InnerPages['groups']
  open: (talkId: number) => void
  failed: string
  texts?: ErrorTexts
}

type Stored = Pick<DirectMessage, 'id' | 'createdAt'> & { clientRequestId?: string | null }

export interface MessageOutbox {
  /**
   * The shell registers them, so that messages are sent whatever is on the screen. Messages with files have their own
   * queue: text doesn't wait for them.
   */
  kinds: readonly OutboxKind<QueuedMessage>[]
}

export const defineMessageOutbox = <M extends Stored>(
  name: string,
  load: () => Promise<TalkDelivery<M>>,
): MessageOutbox => ({
  kinds: ['', '-files'].map((part) =>
    defineOutboxKind<QueuedMessage, M>(name + part, async () => deliveryOf(await load())),
  ),
})

/** By `clientRequestId`: how much of a message's files has been uploaded, from 0 to 1 */
export const uploadProgress = shallowReactive(new Map<string, number>())
/** Ids of uploaded files, so that a retry doesn't upload them again unless the page was reloaded */
const uploaded = new Map<string, number>()
onAccountChange(() => {
  uploadProgress.clear()
  uploaded.clear()
})

/**
 * After this time, a message is only sent if the runner confirms: what was meant for tonight mustn't arrive next week.
 */
const GOES_BY_ITSELF_MS = 3_600_000
export const isSentAutomatically = (at: number, now = Date.now()) => now - at <= GOES_BY_ITSELF_MS

function deliveryOf<M extends Stored>({
  upload,
  post,
  readBefore,
  onArrived,
  pageOf,
  open,
  failed,
  texts,
}: TalkDelivery<M>): OutboxDelivery<QueuedMessage, M> {
  async function sendFile(
    talkId: number,
    { id, mediaType, durationMs }: QueuedFile,
    report: (share: number) => void,
  ) {
    const known = uploaded.get(id)
    if (known !== undefined) return known
    const file = await readStoredFile(id)
    if (!file) throw new RefusedError('文件已不在本机，请重新选择')
    const answer = await upload(talkId, { file, mediaType, durationMs: durationMs ?? undefined }, report)
    const attachment = unwrapEnvelope(answer).data.id
    uploaded.set(id, attachment)
    return attachment
  }

  /** The message may have arrived although no answer came. Searches back to when it was sent. */
  async function findArrived(
    message: QueuedMessage,
    at: number,
    before = Number.MAX_SAFE_INTEGER,
  ): Promise<M | undefined> {
    const { messages } = await dataOf(readBefore(message.talkId, before))
    const found = messages.find(({ clientRequestId }) => clientRequestId === message.clientRequestId)
    const [first] = messages
    return found || !first || Date.parse(first.createdAt) < at ? found : findArrived(message, at, first.id)
  }

  return {
    async send(message, at) {
      const { talkId, clientRequestId, kind, fields, files } = message
      if (!isSentAutomatically(at)) {
        const data = await findArrived(message, at)
        if (data) return answerWith(data)
        throw new RefusedError('当时没发出去，还要发吗？')
      }
      const attachmentIds: number[] = []
      try {
        for (const [index, file] of files.entries()) {
          const report = (share: number) =>
            void uploadProgress.set(clientRequestId, (index + share) / files.length)
          attachmentIds.push(await sendFile(talkId, file, report))
        }
        return await post(talkId, {
          kind,
          ...fields,
          ...(files.length && { attachmentIds }),
          clientRequestId,
        })
      } finally {
        uploadProgress.delete(clientRequestId)
      }
    },
    onArrived(message, { talkId, files }) {
      onArrived(talkId, message)
      removeFiles(files)
    },
    placeOf: ({ talkId }) => ({
      id: failed + talkId,
      isOpen: () =>
        currentScreen.view === 'groups' && !currentScreen.over && innerPages.groups === pageOf(talkId),
      open: () => open(talkId),
    }),
    failed,
    texts,
  }
}
