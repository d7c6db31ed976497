import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { queryClient, useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { joinLoaded, type LoadedMessages, type Message } from './loaded-messages'

/** Which messages to load: those `before` or `after` a message, or those `around` it, with the message itself */
export type MessageAnchor = Partial<Record<'before' | 'after' | 'around', string>>

interface LogOptions<M extends Message, T extends LoadedMessages<M>> {
  /** Null while there is no conversation yet */
  key: () => readonly unknown[] | null
  /** Loads the end. The answer replaces what was loaded, so it should keep older messages: see `withOlderMessages`. */
  load: () => Promise<ApiEnvelope<T>>
  loadAt: (anchor: MessageAnchor) => Promise<ApiEnvelope<LoadedMessages<M>>>
  /** How often the end is read again, as in `useRead` */
  every?: number | ((talk: T | undefined) => number | false)
}

/**
 * Loads a conversation in both directions. It opens at its end, or with `openAt` at any message. A part far from the
 * end is shown by itself, until the runner has read on to the end or asks for the newest messages.
 */
export function useMessageLog<M extends Message, T extends LoadedMessages<M>>({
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
  // Without `held`, the cache was cleared, and the separate part may be outdated, too.
  watch(talk, (held) => {
    if (!held) apart.value = null
  })
  const shown = computed(() => apart.value ?? talk.value)

  const updateEnd = (revise: (held: T) => LoadedMessages<M>) =>
    void queryClient.setQueryData<T>(
      [runnerId.value, ...keyNow.value],
      (held) => held && { ...held, ...revise(held) },
    )

  /** Shows the messages by themselves, or joins them to the end if they reach that far. */
  function showPart(stretch: LoadedMessages<M>) {
    const [first] = talk.value?.messages ?? []
    const meetsEnd = !stretch.hasNewer || stretch.messages.some(({ id }) => id === first?.id)
    apart.value = meetsEnd ? null : stretch
    if (meetsEnd) updateEnd((held) => joinLoaded(stretch, held))
  }

  /** Null if the runner has opened another conversation meanwhile */
  async function read(anchor: MessageAnchor): Promise<LoadedMessages<M> | null> {
    const keyBefore = keyNow.value.join('/')
    const found = await dataOf(loadAt(anchor))
    return keyBefore === keyNow.value.join('/') ? found : null
  }

  const older = useMore(async () => {
    const before = shown.value
    const id = before?.messages[0]?.id
    if (!before?.hasOlder || id === undefined) return
    const found = await read({ before: String(id) })
    // The end may have been loaded again meanwhile, without the messages before it.
    if (!found || shown.value?.messages[0]?.id !== id) return
    if (apart.value) apart.value = joinLoaded(found, apart.value)
    else updateEnd((held) => joinLoaded(found, held))
  })

  const newer = useMore(async () => {
    const id = apart.value?.messages.at(-1)?.id
    if (id === undefined) return
    const found = await read({ after: String(id) })
    if (found && apart.value) showPart(joinLoaded(apart.value, found))
  })

  return {
    ...end,
    data: talk,
    messages: computed(() => {
      const messages = shown.value?.messages ?? []
      const changed = talk.value?.changed
      return changed ? messages.map((message) => changed.get(message.id) ?? message) : messages
    }),
    /** A separate part is shown, not the end. */
    isApart: computed(() => apart.value !== null),
    hasOlder: computed(() => shown.value?.hasOlder ?? false),
    older,
    newer,
    /** False if the message can't be loaded */
    async openAt(id: string | number): Promise<boolean> {
      const isHere = () => shown.value?.messages.some((message) => message.id === id) ?? false
      if (isHere()) return true
      const found = await read({ around: String(id) }).catch(() => null)
      if (found?.messages.some((message) => message.id === id)) showPart(found)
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
export type MessageLoader = ReturnType<typeof useMore>
