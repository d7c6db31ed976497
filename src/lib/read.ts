import { QueryClient, useQuery } from '@tanstack/vue-query'
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { ApiEnvelope } from './api/records'
import { unwrapEnvelope } from './envelope'
import { onAccountChange, runnerId } from './session'
import { useShown } from './shown'

export const queryClient = new QueryClient()
onAccountChange(() => queryClient.clear())

/**
 * Reads once, again after `changed(…key)`, every so many ms, or by `refetch`. A hidden kept-alive view stands still
 * and catches up when it returns.
 */
export function useRead<T>(
  key: MaybeRefOrGetter<readonly unknown[]>,
  load: () => Promise<ApiEnvelope<T>>,
  { every, when = true }: { every?: number; when?: MaybeRefOrGetter<boolean> } = {},
) {
  const isShown = useShown()
  return useQuery(
    {
      queryKey: computed(() => [runnerId.value, ...toValue(key)]),
      queryFn: async () => unwrapEnvelope(await load()).data,
      enabled: computed(() => isShown.value && runnerId.value !== null && toValue(when)),
      staleTime: every ? 0 : Infinity,
      refetchInterval: every,
      // The HTTP client retries by itself, and offline is an answer too.
      retry: false,
      networkMode: 'always',
      // A year of samples is no deep proxy.
      shallow: true,
      structuralSharing: false,
    },
    queryClient,
  )
}

/** Call after a write: whatever was read under this key, or one that begins with it, is read again. */
export const changed = (...key: unknown[]) =>
  queryClient.invalidateQueries({ queryKey: [runnerId.value, ...key] })
