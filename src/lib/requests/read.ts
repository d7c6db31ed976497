import {
  QueryClient,
  useInfiniteQuery,
  useIsFetching,
  useQueries,
  useQuery,
  type InfiniteData,
  type UseQueryReturnType,
} from '@tanstack/vue-query'
import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { RefusedError, unwrapEnvelope, type ApiEnvelope } from './envelope'
import { freshFor } from './cache-times'
import type { Certainty } from '../news'
import { onAccountChange, runnerId } from '../session'
import { useShown } from '../shown'
import { isUnanswered } from './unanswered'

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
  // A year of samples is no deep proxy. What an answer tells again stays the same object, so nothing of it is redrawn.
  shallow: true,
} as const

const answerOf =
  <T>(load: () => Promise<ApiEnvelope<T>>) =>
  async () =>
    unwrapEnvelope(await load()).data

/** Nothing in place of what was asked for is a failure, and no fact. */
const somethingOf =
  <T>(load: () => Promise<ApiEnvelope<T>>) =>
  async () => {
    const answer = (await answerOf(load)()) ?? null
    if (answer === null) throw new RefusedError('')
    return answer as T
  }

/** The runner comes first in each key that is held. */
const staysFresh =
  (otherwise?: number) =>
  ({ queryKey: [, ...key] }: { queryKey: readonly unknown[] }) =>
    freshFor(key, otherwise)

interface ReadOptions<T> {
  /** Milliseconds, or what the last answer makes of them; false rests */
  every?: number | ((answer: T | undefined) => number | false)
  when?: MaybeRefOrGetter<boolean>
  /** Asks whatever is held already; `isFetchedAfterMount` tells whether the answer is here. */
  alwaysRefetch?: boolean
  /** Without an account, too */
  withoutAccount?: boolean
}

/**
 * Reads whenever it is shown again, unless it is held (`cache-times.ts`), after `invalidate(…key)`, every so many ms, or by
 * `refetch`; the old answer stands meanwhile. A hidden kept-alive view stands still and catches up when it returns.
 */
export function useRead<T extends {}>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  options?: ReadOptions<T> & { mayBeNone?: false },
): UseQueryReturnType<T, Error>
/** Where the service may answer that there is none; elsewhere nothing in place of a record is a failure. */
export function useRead<T>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  options: ReadOptions<T> & { mayBeNone: true },
): UseQueryReturnType<T, Error>
export function useRead<T>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  {
    every,
    when = true,
    alwaysRefetch = false,
    withoutAccount = false,
    mayBeNone = false,
  }: ReadOptions<T> & { mayBeNone?: boolean } = {},
) {
  const isShown = useShown()
  return useQuery(
    {
      queryKey: computed(() => [runnerId.value, ...toValue(key)]),
      queryFn: mayBeNone ? async () => (await answerOf(load)()) ?? (null as T) : somethingOf(load),
      enabled: computed(() => isShown.value && (withoutAccount || runnerId.value !== null) && toValue(when)),
      staleTime: staysFresh(typeof every === 'number' ? every : undefined),
      refetchOnMount: alwaysRefetch ? 'always' : true,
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
          queryFn: somethingOf(load),
          enabled: isShown.value && runnerId.value !== null,
          staleTime: staysFresh(),
          ...readOptions,
        })),
      ),
      shallow: true,
    },
    queryClient,
  )
}

// ---- Lists that go on ----

const PAGE_SIZE = 30

interface Entry {
  id: number
}
interface Page<T> {
  entries: readonly T[]
  isLast: boolean
  /** What the service wants to hear for the next one, where that isn't the last entry's id */
  next?: number
}
/** As services answer that say themselves where the list goes on; null at its end */
interface Stretch<T> {
  entries: readonly T[]
  next: number | null
}

type LoadPage<T> = (
  after: number | null,
  limit: number,
  page: number,
) => Promise<ApiEnvelope<readonly T[] | Stretch<T>>>
interface PagePlace {
  after: number | null
  page: number
}

const pagesBy = <T extends Entry>(load: LoadPage<T>) => ({
  queryFn: async ({ pageParam: { after, page } }: { pageParam: PagePlace }): Promise<Page<T>> => {
    const answer = await answerOf(() => load(after, PAGE_SIZE, page))()
    if ('next' in answer) {
      const { entries, next } = answer
      return { entries, isLast: next === null, next: next ?? undefined }
    }
    const entries = answer
    // A service that knows of no pages gives the same whole list each time.
    return { entries, isLast: entries.length < PAGE_SIZE || entries.at(-1)!.id === after }
  },
  initialPageParam: { after: null, page: 1 } as PagePlace,
  getNextPageParam: ({ entries, isLast, next }: Page<T>, _: unknown, { page }: PagePlace) =>
    isLast ? undefined : { after: next ?? entries.at(-1)!.id, page: page + 1 },
  staleTime: staysFresh(),
})

/**
 * A list that comes in pages: `load` gets the id of the last entry that is here, or null for the first page, and for
 * services that count their pages the number of this one; others answer where the next begins. Read again, it has what
 * is new above and goes on as far as before.
 */
export function usePages<T extends Entry>(key: readonly unknown[], load: LoadPage<T>) {
  const isShown = useShown()
  const query = useInfiniteQuery(
    {
      queryKey: computed(() => [runnerId.value, ...key]),
      enabled: computed(() => isShown.value && runnerId.value !== null),
      ...pagesBy(load),
      ...readOptions,
    },
    queryClient,
  )
  return {
    /** Undefined until the first page is here */
    entries: computed(() => query.data.value && joinPages(query.data.value)),
    error: query.error,
    refetch: () => void query.refetch(),
    hasMore: query.hasNextPage,
    isLoadingMore: query.isFetchingNextPage,
    /** The last failure concerns what follows, not what is here. */
    isEndFailed: query.isFetchNextPageError,
    loadMore: () => void query.fetchNextPage(),
  }
}
export type Pages<T extends Entry> = ReturnType<typeof usePages<T>>

/** What has moved up since its page was read comes twice. */
const joinPages = <T extends Entry>({ pages }: InfiniteData<Page<T>>): readonly T[] => [
  ...new Map(pages.flatMap(({ entries }) => entries.map((entry) => [entry.id, entry] as const))).values(),
]

/** Its beginning, before the view is there that shows it */
export const readFirstPage = async <T extends Entry>(key: readonly unknown[], load: LoadPage<T>) =>
  joinPages(
    await queryClient.fetchInfiniteQuery({
      queryKey: [runnerId.value, ...key],
      ...pagesBy(load),
      retry: false,
      networkMode: 'always',
    }),
  )

/** What is held of such a list */
export function cachedEntries<T extends Entry>(...key: unknown[]): readonly T[] | undefined {
  const held = queryClient.getQueryData<InfiniteData<Page<T>>>([runnerId.value, ...key])
  return held && joinPages(held)
}

/** Shows a change of the list at once, page by page. */
export const updateCachedEntries = <T>(
  key: readonly unknown[],
  revise: (entries: readonly T[], page: number) => readonly T[],
) =>
  void queryClient.setQueryData<InfiniteData<Page<T>>>(
    [runnerId.value, ...key],
    (held) =>
      held && {
        ...held,
        pages: held.pages.map((page, at) => ({ ...page, entries: revise(page.entries, at) })),
      },
  )

/** The same without a view: an answer that is held already will do. */
export const readOnce = <T>(key: readonly unknown[], load: () => Promise<ApiEnvelope<T>>): Promise<T> =>
  queryClient.fetchQuery({
    queryKey: [runnerId.value, ...key],
    queryFn: answerOf(load),
    staleTime: staysFresh(),
    retry: false,
    networkMode: 'always',
  })

/** Call after a write: whatever was read under this key, or one that begins with it, is read again. */
export const invalidate = (...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] })

/** The same after news. Unless something did change, a request that is already running isn't sent again. */
export const readAfterNews = (news: Certainty, ...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] }, { cancelRefetch: news !== 'perhaps' })

/** Everything that is on show, for the runner who asks for it */
export const refetchAll = () => queryClient.refetchQueries({ type: 'active' })

// ---- After an outage, what failed is read again as soon as anything is answered ----

const readUnanswered = () =>
  queryClient.refetchQueries({ type: 'active', predicate: ({ state }) => isUnanswered(state.error) })

let isServiceAway = false
queryClient.getQueryCache().subscribe((event) => {
  if (event.type !== 'updated') return
  const { action } = event
  if (action.type === 'error') isServiceAway ||= isUnanswered(action.error)
  else if (action.type === 'success' && !action.manual && isServiceAway) {
    isServiceAway = false
    void readUnanswered()
  }
})

/** How many answers are awaited at this moment */
export const useReadCount = () => useIsFetching({}, queryClient)

const CALM_MS = 100

/** Calls back once, when everything on show has been read: one answer may be the question for the next. */
export function whenRead(then: () => void) {
  const reading = useReadCount()
  const calm = useTimeoutFn(
    () => {
      stop()
      then()
    },
    CALM_MS,
    { immediate: false },
  )
  const stop = watch(reading, (count, before) => {
    if (count) calm.stop()
    else if (before) calm.start()
  })
}

const LONGEST_WAIT_MS = 5000

/**
 * For a page of several parts that would push each other down as they come: false until all that is on show has been
 * read, so that they appear together. Not for ever: what hangs holds up nothing else.
 */
export function useReadTogether(isHere: () => boolean) {
  const isReady = ref(isHere())
  if (isReady.value) return isReady
  const reading = useReadCount()
  const wait = useTimeoutFn(() => (isReady.value = true), LONGEST_WAIT_MS)
  const stop = watch([reading, isHere], ([count, isThere]) => {
    if (count || !isThere) return
    isReady.value = true
    wait.stop()
    stop()
  })
  return isReady
}

/** After a write that leaves nothing to read: whoever asks once more asks the service. */
export const removeCached = (...key: unknown[]) =>
  queryClient.removeQueries({ queryKey: [runnerId.value, ...key] })

/** After a write that answers with the new record: every view of it shows that, without asking again. */
export async function cacheAnswer<T>(answer: T, ...key: unknown[]) {
  const queryKey = [runnerId.value, ...key]
  // An answer on its way is from before.
  await queryClient.cancelQueries({ queryKey, exact: true })
  queryClient.setQueryData<T>(queryKey, answer)
}
