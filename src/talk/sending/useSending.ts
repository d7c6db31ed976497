/*
 * Stores a message's files, queues the message, and lists what is still queued for the
 * conversation that `talkId()` names at the moment. `say` writes to one of two queues, `entries`
 * merges them by age without what has arrived, and the other methods look a message up there
 * before they take it out of its queue. `useLocalUrls` follows the same list and gives the stored
 * files URLs to show. Everything here ends with the surrounding effect scope.
 */
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { useAppViewport } from '@/lib/host/viewport'
import { outbox } from '@/lib/outbox'
import { dropFiles, keepFile, keptFile } from '@/lib/outbox/files'
import { randomUuidV4 } from '@/lib/random-uuid'
import { useShown } from '@/lib/shown'
import { unsentOf, type OutgoingMessage, type QueuedMessage } from './outgoing'
import { goesByItself, progress, type Talk } from './talks'

/** What is said in one conversation, from the press until the service has it */
export function useSending(
  { kinds: [words, files] }: Talk,
  talkId: () => number,
  /** What the conversation shows already: a copy may arrive before its answer. */
  arrived: () => readonly { clientRequestId?: string | null }[] = () => [],
) {
  // The presence of files alone picks the queue, so the queue of a waiting message can be found
  // again from its payload.
  const kindOf = ({ files: some }: { files?: readonly unknown[] }) => (some?.length ? files! : words!)
  const waiting = [words!, files!].map((kind) => outbox.waiting(kind))
  // Reads `talkId()` inside the computed, so the list changes along with the conversation.
  const entries = computed(() => {
    const here = new Set(arrived().map(({ clientRequestId }) => clientRequestId))
    return waiting
      .flatMap((list) => list.value)
      .filter(({ id, payload }) => payload.talkId === talkId() && !here.has(id))
      .sort((a, b) => a.at - b.at)
  })

  const urls = useLocalUrls(() => entries.value.flatMap(({ payload }) => payload.files.map(({ id }) => id)))
  const unsent = computed(() => entries.value.map((entry) => unsentOf(entry, (id) => urls.get(id))))

  const { isOnline } = useAppViewport()
  const { now } = useNowClock()
  const entryOf = (clientRequestId: string) => entries.value.find(({ id }) => id === clientRequestId)
  const isShown = useShown()
  // The condition holds while the conversation is shown and the message is one of its entries.
  // What `tellIn` returns is called when the scope ends.
  onScopeDispose(outbox.tellIn((id) => isShown.value && entryOf(id) !== undefined))

  return {
    /** The oldest first; below whatever the service has */
    unsent,
    async say({ files: picked = [], ...said }: OutgoingMessage) {
      const clientRequestId = randomUuidV4()
      // The conversation is fixed here, before the files are stored, so a switch during that wait
      // doesn't move the message. File ids are the request id and the position: the second file of
      // request `r` is `r.1`, and `keepFile` below stores it under that id.
      const payload: QueuedMessage = {
        ...said,
        talkId: talkId(),
        clientRequestId,
        files: picked.map(({ file, mediaType, durationMs }, place) => ({
          id: `${clientRequestId}.${place}`,
          mediaType,
          durationMs,
          fileName: file.name,
          contentType: file.type,
          sizeBytes: file.size,
        })),
      }
      // The page may be gone a moment later: no message waits without its files.
      await Promise.all(picked.map(({ file }, place) => keepFile(payload.files[place]!.id, file)))
      // Reached once each file is stored; if storing one fails, `say` rejects and nothing is
      // queued.
      return outbox.send(kindOf(payload), payload, { id: clientRequestId })
    },
    /** The same message once more */
    async retry(clientRequestId: string) {
      const entry = entryOf(clientRequestId)
      // The entry may leave the queue between the lookup and this call, so the result of `take`
      // decides, not the entry.
      const taken = entry && (await outbox.take(kindOf(entry.payload), clientRequestId))
      if (taken)
        await outbox.send(kindOf(taken.payload), taken.payload, { id: clientRequestId, lost: taken.lost })
    },
    /** Null when it has gone meanwhile. */
    async drop(clientRequestId: string): Promise<QueuedMessage | null> {
      const entry = entryOf(clientRequestId)
      const taken = entry && (await outbox.take(kindOf(entry.payload), clientRequestId))
      // The deletion isn't awaited. The returned payload still describes the files, but their
      // content can no longer be counted on.
      if (taken) void dropFiles(taken.payload.files.map(({ id }) => id))
      return taken?.payload ?? null
    },
    // A message without an entry skips the check of its age. A share of 0.429 reads 42%; without a
    // known share, the label has no number.
    pendingLabel(clientRequestId: string): string {
      const entry = entryOf(clientRequestId)
      if (entry && !goesByItself(entry.at, now.value.getTime())) return '还没发出去'
      if (!isOnline.value) return '一小时内有网络会自动发送'
      const share = progress.get(clientRequestId)
      if (share === undefined) return '发送中'
      return share >= 1 ? '发送中 · 已传完，正在保存' : `发送中 ${Math.floor(share * 100)}%`
    },
  }
}
export type Sending = ReturnType<typeof useSending>

/** Addresses under which files of this device can be shown, as long as somebody looks */
function useLocalUrls(ids: () => readonly string[]) {
  // Reactive at the level of the map, so whatever called `urls.get` runs again once a file has
  // been read and its URL is set.
  const urls = shallowReactive(new Map<string, string>())
  const asked = new Set<string>()
  async function show(id: string) {
    asked.add(id)
    const file = await keptFile(id)
    if (file && asked.has(id)) urls.set(id, URL.createObjectURL(file))
  }
  function forget(id: string) {
    asked.delete(id)
    const url = urls.get(id)
    if (url) URL.revokeObjectURL(url)
    urls.delete(id)
  }
  watch(
    () => ids().join(' '),
    () => {
      const wanted = new Set(ids())
      // `forget` deletes from the set that is being walked, which a JavaScript `Set` allows
      // without skipping the remaining ids.
      for (const id of asked) if (!wanted.has(id)) forget(id)
      for (const id of wanted) if (!asked.has(id)) void show(id)
    },
    { immediate: true },
  )
  onScopeDispose(() => [...asked].forEach(forget))
  return urls
}
