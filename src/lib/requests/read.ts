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
import { dataOf, RefusedError, type ApiEnvelope } from './envelope'
import { staleTimeMs } from './cache-times'
import type { ChangeCertainty } from '../news'
import { onAccountChange, runnerId } from '../session'
import { useIsShown } from '../shown'
import { isUnanswered } from './unanswered'

export const queryClient = new QueryClient()
/** Only a mounted client notices when the network or the page comes back. */
queryClient.mount()
onAccountChange(() => queryClient.clear())

/** What all reads of components have in common */
const readOptions = {
  // The HTTP client retries by itself. Without a network, reads fail at once instead of waiting for it.
  retry: false,
  networkMode: 'always',
  // When the network is back, failed reads are repeated, and stale answers are read again.
  refetchOnReconnect: true,
  // Not deeply reactive: an answer may hold a year of samples. Unchanged parts stay the same objects, so they aren't
  // rendered again.
  shallow: true,
} as const

const answerOf =
  <T>(load: () => Promise<ApiEnvelope<T>>) =>
  () =>
    dataOf(load())

/** An answer without the record is a failure. */
const recordOf =
  <T>(load: () => Promise<ApiEnvelope<T>>) =>
  async () => {
    const answer = (await answerOf(load)()) ?? null
    if (answer === null) throw new RefusedError('')
    return answer as T
  }

/** `staleTimeMs` gets the key without the runner's id, which comes first in every cached key. */
const staysFresh =
  (longestMs?: number) =>
  ({ queryKey: [, ...key] }: { queryKey: readonly unknown[] }) =>
    staleTimeMs(key, longestMs)

interface ReadOptions<T> {
  /** Milliseconds between two reads, or a function that derives them from the last answer; false pauses */
  every?: number | ((answer: T | undefined) => number | false)
  when?: MaybeRefOrGetter<boolean>
  /**
   * Reads when the component is created, whatever is cached; `isFetchedAfterMount` is true once that has succeeded or
   * failed.
   */
  alwaysRefetch?: boolean
  /** Reads even if nobody is signed in */
  withoutAccount?: boolean
}

/**
 * Reads when the component is shown, and again when it, the page or the network comes back (unless the key is
 * long-lived, see `cache-times.ts`), after `invalidate(…key)`, at the interval `every`, or by `refetch`. Meanwhile the
 * old answer stays. A hidden kept-alive view doesn't read, and catches up when it returns.
 */
export function useRead<T extends {}>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  options?: ReadOptions<T> & { mayBeNone?: false },
): UseQueryReturnType<T, Error>
/** With `mayBeNone`, the service may answer that there is no record. Without it, that is a failure. */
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
  const isShown = useIsShown()
  return useQuery(
    {
      queryKey: computed(() => [runnerId.value, ...toValue(key)]),
      queryFn: mayBeNone ? async () => (await answerOf(load)()) ?? (null as T) : recordOf(load),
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

/** `useRead` for any number of records. Each has its own key, and is cached and read again separately. */
export function useReads<T>(
  parts: MaybeRefOrGetter<readonly { key: readonly unknown[]; load: () => Promise<ApiEnvelope<T>> }[]>,
) {
  const isShown = useIsShown()
  return useQueries(
    {
      queries: computed(() =>
        toValue(parts).map(({ key, load }) => ({
          queryKey: [runnerId.value, ...key],
          queryFn: recordOf(load),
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

// ---- Lists that come in pages ----

const PAGE_SIZE = 30

interface Entry {
  id: number
}
/** An id, or whatever the service calls the beginning of a page */
type PageStart = number | string
interface Page<T> {
  entries: readonly T[]
  isLast: boolean
  /** What `load` gets for the next page, if that isn't the last entry's id */
  next?: PageStart
}
/** For answers that say where the next page begins; `next` is null at the end of the list. */
interface PageWithNext<T, Start> {
  entries: readonly T[]
  next: Start | null
}

type LoadPage<T, Start = number> = (
  after: Start | null,
  limit: number,
  page: number,
) => Promise<ApiEnvelope<readonly T[] | PageWithNext<T, Start>>>
interface PageParam {
  after: PageStart | null
  page: number
}

const pagesBy = <T extends Entry, Start extends PageStart>(load: LoadPage<T, Start>) => ({
  queryFn: async ({ pageParam: { after, page } }: { pageParam: PageParam }): Promise<Page<T>> => {
    const answer = await answerOf(() => load(after as Start | null, PAGE_SIZE, page))()
    if ('next' in answer) {
      const { entries, next } = answer
      return { entries, isLast: next === null, next: next ?? undefined }
    }
    const entries = answer
    // A service without pages returns the same whole list each time.
    return { entries, isLast: entries.length < PAGE_SIZE || entries.at(-1)!.id === after }
  },
  initialPageParam: { after: null, page: 1 } as PageParam,
  getNextPageParam: ({ entries, isLast, next }: Page<T>, _: unknown, { page }: PageParam) =>
    isLast ? undefined : { after: next ?? entries.at(-1)!.id, page: page + 1 },
  staleTime: staysFresh(),
})

/**
 * A list that comes in pages. `load` gets where the page begins: null for the first, then what the previous page
 * returned as `next`, or else the id of its last entry. If the service counts pages, `load` uses the number `page`
 * instead. A refresh reads as many pages as before.
 */
export function usePages<T extends Entry, Start extends PageStart = number>(
  key: readonly unknown[],
  load: LoadPage<T, Start>,
) {
  const isShown = useIsShown()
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
    /** Undefined until the first page has loaded */
    entries: computed(() => query.data.value && joinPages(query.data.value)),
    error: query.error,
    refetch: () => void query.refetch(),
    hasMore: query.hasNextPage,
    isLoadingMore: query.isFetchingNextPage,
    /** The next page failed to load; what is loaded already stays. */
    isEndFailed: query.isFetchNextPageError,
    loadMore: () => void query.fetchNextPage(),
  }
}
export type Pages<T extends Entry> = ReturnType<typeof usePages<T>>

/** An entry that moved to the next page between two reads arrives twice, but is shown once. */
const joinPages = <T extends Entry>({ pages }: InfiniteData<Page<T>>): readonly T[] => [
  ...new Map(pages.flatMap(({ entries }) => entries.map((entry) => [entry.id, entry] as const))).values(),
]

/** Reads the first page before the view that shows the list is created. */
export const readFirstPage = async <T extends Entry>(key: readonly unknown[], load: LoadPage<T>) =>
  joinPages(
    await queryClient.fetchInfiniteQuery({
      queryKey: [runnerId.value, ...key],
      ...pagesBy(load),
      retry: false,
      networkMode: 'always',
    }),
  )

/** The cached entries of a list that `usePages` reads */
export function cachedEntries<T extends Entry>(...key: unknown[]): readonly T[] | undefined {
  const cached = queryClient.getQueryData<InfiniteData<Page<T>>>([runnerId.value, ...key])
  return cached && joinPages(cached)
}

/** Changes a cached list of `usePages`; views show that at once. `revise` gets each page and its index. */
export const updateCachedEntries = <T>(
  key: readonly unknown[],
  revise: (entries: readonly T[], page: number) => readonly T[],
) =>
  void queryClient.setQueryData<InfiniteData<Page<T>>>(
    [runnerId.value, ...key],
    (cached) =>
      cached && {
        ...cached,
        pages: cached.pages.map((page, at) => ({ ...page, entries: revise(page.entries, at) })),
      },
  )

/** Reads outside a component; a fresh cached answer is enough. */
export const readOnce = <T>(key: readonly unknown[], load: () => Promise<ApiEnvelope<T>>): Promise<T> =>
  queryClient.fetchQuery({
    queryKey: [runnerId.value, ...key],
    queryFn: answerOf(load),
    staleTime: staysFresh(),
    retry: false,
    networkMode: 'always',
  })

/** Call it after a write: answers whose cache key begins with `key` are read again as soon as they are shown. */
export const invalidate = (...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] })

/**
 * Like `invalidate`, after news. If something has only `perhaps` changed, a request that is already running isn't sent
 * again.
 */
export const invalidateAfterNews = (news: ChangeCertainty, ...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] }, { cancelRefetch: news !== 'perhaps' })

/** Reads everything on the screen again. */
export const refetchAll = () => queryClient.refetchQueries({ type: 'active' })

// ---- After an outage: once any read succeeds, those that got no answer are repeated ----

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

/** How many reads are running */
export const useReadCount = () => useIsFetching({}, queryClient)

const CALM_MS = 100

/**
 * Calls `then` once, when all reads have finished; if none is running, after the next ones. It waits a moment, because
 * an answer may lead to another read.
 */
export function afterAllReads(then: () => void) {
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
 * For a page whose parts would push each other down while they load: true once `isHere` is true and no read is running,
 * or after 5 seconds, so that the parts appear together. If `isHere` is true from the start, nothing is waited for.
 */
export function useIsPageLoaded(isHere: () => boolean) {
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

/** Removes cached answers, so that the next read asks the service. */
export const removeCached = (...key: unknown[]) =>
  queryClient.removeQueries({ queryKey: [runnerId.value, ...key] })

/** Caches a record that a write has changed, so that every view shows it without reading again. */
export async function cacheAnswer<T>(answer: T, ...key: unknown[]) {
  const queryKey = [runnerId.value, ...key]
  // A read that is still running could overwrite it with an older answer.
  await queryClient.cancelQueries({ queryKey, exact: true })
  queryClient.setQueryData<T>(queryKey, answer)
}
