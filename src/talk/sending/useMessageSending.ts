/*
 * Keeps one conversation's messages in the outbox and offers what can be done with them until they
 * arrive. `send` puts a message into one of two queues, depending on whether it has files;
 * `entries` joins both queues again, and `unsent`, `retry`, `takeBack` and `pendingLabel` work
 * from that list, so a message that has arrived is out of their reach. Files are referred to by
 * id, and `useLocalUrls` holds an object URL for each as long as an entry names it. Call it within
 * an effect scope, because the URLs are released when that scope ends.
 */
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { useAppViewport } from '@/lib/host/viewport'
import { outbox } from '@/lib/outbox'
import { readStoredFile } from '@/lib/outbox/files'
import { randomUuidV4 } from '@/lib/random-uuid'
import type { TalkKind } from '../composer/actions'
import { draftIn } from './drafts'
import { queueFiles, removeFiles } from './files'
import { EMPTY_DRAFT, isMedia, withUnsent } from './message-draft'
import { unsentOf, type OutgoingMessage, type QueuedMessage } from './outgoing'
import { isSentAutomatically, uploadProgress, type MessageOutbox } from './talks'

/** The messages that the runner sends in one conversation, until the service has them */
export function useMessageSending(
  { kinds: [words, files] }: MessageOutbox,
  side: TalkKind,
  talkId: number,
  /** The messages that are loaded: one that was sent may be among them before its request is answered. */
  arrived: () => readonly { clientRequestId?: string | null }[] = () => [],
) {
  // Missing files and an empty list both lead to `words`. Adding and taking must choose alike, or
  // `take` would look for a message in the wrong queue.
  const kindOf = ({ files: some }: { files?: readonly unknown[] }) => (some?.length ? files! : words!)
  const waiting = [words!, files!].map((kind) => outbox.waiting(kind))
  const entries = computed(() => {
    // An entry's id is its client request id, so a message that is both queued and loaded isn't
    // shown twice.
    const here = new Set(arrived().map(({ clientRequestId }) => clientRequestId))
    return waiting
      .flatMap((list) => list.value)
      .filter(({ id, payload }) => payload.talkId === talkId && !here.has(id))
      .sort((a, b) => a.at - b.at)
  })

  const urls = useLocalUrls(() => entries.value.flatMap(({ payload }) => payload.files.map(({ id }) => id)))
  const unsent = computed(() => entries.value.map((entry) => unsentOf(entry, (id) => urls.get(id))))

  const { isOnline } = useAppViewport()
  const { now } = useNowClock()
  const entryOf = (clientRequestId: string) => entries.value.find(({ id }) => id === clientRequestId)

  const draft = draftIn(side, talkId)
  return {
    draft,
    /** The oldest first */
    unsent,
    async send({ files: picked = [], ...message }: OutgoingMessage) {
      // One id serves as the outbox entry's id and as the payload's `clientRequestId`; `entries`
      // relies on this to recognise the arrived copy.
      const clientRequestId = randomUuidV4()
      const payload: QueuedMessage = { ...message, talkId, clientRequestId, files: queueFiles(picked) }
      return outbox.add(kindOf(payload), payload, { id: clientRequestId })
    },
    async retry(clientRequestId: string) {
      const entry = entryOf(clientRequestId)
      // Taken out before it is added again, so that it isn't queued twice. If it has left the
      // queue meanwhile, nothing is added.
      const taken = entry && (await outbox.take(kindOf(entry.payload), clientRequestId))
      if (taken)
        await outbox.add(kindOf(taken.payload), taken.payload, { id: clientRequestId, lost: taken.lost })
    },
    /** Puts an unsent message back into the draft. What was no text, photo or video is removed. */
    async takeBack(clientRequestId: string) {
      const entry = entryOf(clientRequestId)
      const taken = entry && (await outbox.take(kindOf(entry.payload), clientRequestId))
      if (!taken) return
      const { kind, fields, draft: written, files: stored } = taken.payload
      removeFiles(stored.filter((file) => !isMedia(file)))
      // Messages of earlier versions have no draft.
      const text = kind === 'TEXT' ? String(fields.body ?? '') : ''
      // The order of the spreads matters: a stored draft overrides the text taken from the body,
      // and the filtered files override those of the stored draft.
      const unsent = { ...EMPTY_DRAFT, text, ...written, files: stored.filter(isMedia) }
      draft.value = withUnsent(draft.value, unsent)
    },
    // The first reason that applies wins: too old to go by itself, then offline, then the upload.
    // Shares are rounded down, so 0.999 reads 99% and the text for a finished upload waits for 1.
    pendingLabel(clientRequestId: string): string {
      const entry = entryOf(clientRequestId)
      if (entry && !isSentAutomatically(entry.at, now.value.getTime())) return '还没发出去'
      if (!isOnline.value) return '一小时内有网络会自动发送'
      const share = uploadProgress.get(clientRequestId)
      if (share === undefined) return '发送中'
      return share >= 1 ? '发送中 · 已传完，正在保存' : `发送中 ${Math.floor(share * 100)}%`
    },
  }
}
export type MessageSending = ReturnType<typeof useMessageSending>

/** Object URLs for files on this device, released once nobody needs them */
export function useLocalUrls(ids: () => readonly string[]) {
  const urls = shallowReactive(new Map<string, string>())
  const asked = new Set<string>()
  async function show(id: string) {
    // Marked before the read, so that a second run of the watcher doesn't read the file again. If
    // the id is forgotten during the read, no URL is made.
    asked.add(id)
    const file = await readStoredFile(id).catch(() => null)
    if (file && asked.has(id)) urls.set(id, URL.createObjectURL(file))
  }
  function forget(id: string) {
    asked.delete(id)
    const url = urls.get(id)
    if (url) URL.revokeObjectURL(url)
    urls.delete(id)
  }
  // Watches the joined ids, because `ids()` may give a new array with the same content.
  watch(
    () => ids().join(' '),
    () => {
      const wanted = new Set(ids())
      for (const id of asked) if (!wanted.has(id)) forget(id)
      for (const id of wanted) if (!asked.has(id)) void show(id)
    },
    { immediate: true },
  )
  onScopeDispose(() => [...asked].forEach(forget))
  return urls
}
