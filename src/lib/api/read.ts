import { QueryClient, useIsFetching, useQueries, useQuery } from '@tanstack/vue-query'
import { computed, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { ApiEnvelope } from './records'
import { unwrapEnvelope } from './envelope'
import { onAccountChange, runnerId } from '../session'
import { useShown } from '../shown'

export const queryClient = new QueryClient()
/** From now on it notices when the network or the page comes back. */
queryClient.mount()
onAccountChange(() => queryClient.clear())

/** What every read has in common. */
const readOptions = {
  // The HTTP client retries by itself, and offline is an answer too.
  retry: false,
  networkMode: 'always',
  // What failed for want of network is tried again when it is back.
  refetchOnReconnect: true,
  // A year of samples is no deep proxy.
  shallow: true,
  structuralSharing: false,
} as const

const answerOf =
  <T>(load: () => Promise<ApiEnvelope<T>>) =>
  async () =>
    unwrapEnvelope(await load()).data

/**
 * Reads once, again after `changed(…key)`, every so many ms, or by `refetch`. A hidden kept-alive view stands still
 * and catches up when it returns.
 */
export function useRead<T>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  {
    every,
    when = true,
  }: {
    /** Milliseconds, or what the last answer makes of them; false rests */
    every?: number | ((answer: T | undefined) => number | false)
    when?: MaybeRefOrGetter<boolean>
  } = {},
) {
  const isShown = useShown()
  return useQuery(
    {
      queryKey: computed(() => [runnerId.value, ...toValue(key)]),
      queryFn: answerOf(load),
      enabled: computed(() => isShown.value && runnerId.value !== null && toValue(when)),
      staleTime: typeof every === 'number' ? every : Infinity,
      refetchInterval:
        typeof every === 'function' ? ({ state }: { state: { data?: T } }) => every(state.data) : every,
      ...readOptions,
    },
    queryClient,
  )
}

/** The same for a list of parts that grows: each is read once, and again by itself. */
export function useReads<T>(
  parts: MaybeRefOrGetter<readonly { key: readonly unknown[]; load: () => Promise<ApiEnvelope<T>> }[]>,
) {
  const isShown = useShown()
  return useQueries(
    {
      queries: computed(() =>
        toValue(parts).map(({ key, load }) => ({
          queryKey: [runnerId.value, ...key],
          queryFn: answerOf(load),
          enabled: isShown.value && runnerId.value !== null,
          staleTime: Infinity,
          ...readOptions,
        })),
      ),
      shallow: true,
    },
    queryClient,
  )
}

/** The same without a view: an answer that is held already will do. */
export const readNow = <T>(key: readonly unknown[], load: () => Promise<ApiEnvelope<T>>): Promise<T> =>
  queryClient.fetchQuery({
    queryKey: [runnerId.value, ...key],
    queryFn: answerOf(load),
    staleTime: Infinity,
    retry: false,
    networkMode: 'always',
    structuralSharing: false,
  })

/** Call after a write: whatever was read under this key, or one that begins with it, is read again. */
export const changed = (...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] })

/** Everything that is on show, for the runner who asks for it */
export const readAllAgain = () => queryClient.refetchQueries({ type: 'active' })

/** Calls back once, when everything on show has been read. */
export function whenRead(then: () => void) {
  const reading = useIsFetching({}, queryClient)
  const stop = watch(reading, (count, before) => {
    if (count || !before) return
    stop()
    then()
  })
}

/** After a write that leaves nothing to read: whoever asks once more asks the service. */
export const forget = (...key: unknown[]) => queryClient.removeQueries({ queryKey: [runnerId.value, ...key] })

/** After a write that answers with the new record: every view of it shows that, without asking again. */
export async function holdAnswer<T>(answer: T, ...key: unknown[]) {
  const queryKey = [runnerId.value, ...key]
  // An answer on its way is from before.
  await queryClient.cancelQueries({ queryKey, exact: true })
  queryClient.setQueryData<T>(queryKey, answer)
}
