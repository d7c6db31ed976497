import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient, useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { joinLoaded, type LoadedMessages, type Message } from './loaded-messages'

/** Which messages are wanted: those on one side of a message, or on both with it among them */
export type MessageAnchor = Partial<Record<'before' | 'after' | 'around', string>>

interface LogOptions<M extends Message, T extends LoadedMessages<M>> {
  /** Null while there is no conversation yet */
  key: () => readonly unknown[] | null
  /** Its end, with whatever else the service tells of it; `withOlder` keeps what was read before. */
  load: () => Promise<ApiEnvelope<T>>
  loadAt: (place: MessageAnchor) => Promise<ApiEnvelope<LoadedMessages<M>>>
  /** How often its end is read again */
  every?: number | ((talk: T | undefined) => number | false)
}

/**
 * A conversation in both directions. It opens at its end, or with `openAt` anywhere; then what is shown is a stretch by
 * itself, until the runner has read on to the end or asks for the newest.
 */
export function useLog<M extends Message, T extends LoadedMessages<M>>({
  key,
  load,
  loadAt,
  every,
}: LogOptions<M, T>) {
  const keyNow = computed(() => key() ?? [])
  const end = useRead(keyNow, load, { when: () => key() !== null, every })
  const talk = end.data as Readonly<Ref<T | undefined>>

  const apart = shallowRef<LoadedMessages<M> | null>(null)
  watch(
    () => keyNow.value.join('/'),
    () => {
      apart.value = null
    },
    { flush: 'sync' },
  )
  // What begins anew may hold other messages, further up too.
  watch(talk, (held) => {
    if (!held) apart.value = null
  })
  const shown = computed(() => apart.value ?? talk.value)

  const holdEnd = (revise: (held: T) => LoadedMessages<M>) =>
    void queryClient.setQueryData<T>(
      [runnerId.value, ...keyNow.value],
      (held) => held && { ...held, ...revise(held) },
    )

  /** Shown by itself, or together with the end, if it reaches that far. */
  function place(stretch: LoadedMessages<M>) {
    const [first] = talk.value?.messages ?? []
    const meetsEnd = !stretch.hasNewer || stretch.messages.some(({ id }) => id === first?.id)
    apart.value = meetsEnd ? null : stretch
    if (meetsEnd) holdEnd((held) => joinLoaded(stretch, held))
  }

  /** Null where the runner has gone on to another conversation meanwhile. */
  async function read(where: MessageAnchor): Promise<LoadedMessages<M> | null> {
    const asked = keyNow.value.join('/')
    const found = unwrapEnvelope(await loadAt(where)).data
    return asked === keyNow.value.join('/') ? found : null
  }

  const older = useMore(async () => {
    const before = shown.value
    const id = before?.messages[0]?.id
    if (!before?.hasOlder || id === undefined) return
    const found = await read({ before: String(id) })
    // The end may have been read anew, without what stood before it.
    if (!found || shown.value?.messages[0]?.id !== id) return
    if (apart.value) apart.value = joinLoaded(found, apart.value)
    else holdEnd((held) => joinLoaded(found, held))
  })

  const newer = useMore(async () => {
    const id = apart.value?.messages.at(-1)?.id
    if (id === undefined) return
    const found = await read({ after: String(id) })
    if (found && apart.value) place(joinLoaded(apart.value, found))
  })

  return {
    ...end,
    data: talk,
    messages: computed(() => {
      const messages = shown.value?.messages ?? []
      const changed = talk.value?.changed
      return changed ? messages.map((message) => changed.get(message.id) ?? message) : messages
    }),
    /** Not the end of it is shown. */
    isApart: computed(() => apart.value !== null),
    hasOlder: computed(() => shown.value?.hasOlder ?? false),
    older,
    newer,
    /** False where the service doesn't have the message. */
    async openAt(id: string | number): Promise<boolean> {
      const isHere = () => shown.value?.messages.some((message) => message.id === id) ?? false
      if (isHere()) return true
      const found = await read({ around: String(id) }).catch(() => null)
      if (found?.messages.some((message) => message.id === id)) place(found)
      return isHere()
    },
    toNewest() {
      apart.value = null
    },
  }
}

function useMore(take: () => Promise<unknown>) {
  const isLoading = ref(false)
  const isFailed = ref(false)
  return {
    isLoading,
    isFailed,
    async load() {
      if (isLoading.value) return
      isLoading.value = true
      isFailed.value = false
      await take().catch(() => {
        isFailed.value = true
      })
      isLoading.value = false
    },
  }
}
export type More = ReturnType<typeof useMore>
