import { computed } from 'vue'
import { dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { invalidate, useRead } from '@/lib/requests/read'
import { statusApi } from '@/lib/api/status'

/** Reads each binding once for all views. */

export type BoundService = 'garmin' | 'coros' | 'huawei' | 'suunto' | 'zepp' | 'polar' | 'apple-health'

/** A service's binding: undefined while it is loading, null if it can't be loaded */
export type BindingState<Binding> = Binding | null | undefined

const DEVICES = 'devices'
const HEALTH = 'health'

export function useBinding<Binding extends object>(
  service: BoundService,
  load: () => Promise<ApiEnvelope<Binding>>,
  every?: (binding: Binding | undefined) => number | false,
) {
  const read = useRead([DEVICES, service], load, { every })
  const { data, error } = read
  return {
    ...read,
    binding: computed<BindingState<Binding>>(() => data.value ?? (error.value ? null : undefined)),
    /** The last read failed, so `binding` may be out of date. */
    isUnread: computed(() => error.value !== null),
  }
}

export const useHealthSync = () => useRead([DEVICES, HEALTH], statusApi.healthSync)

/** Whether a service is unbound now; used if the request to unbind it got an empty answer */
export async function isUnbound(
  load: () => Promise<ApiEnvelope<{ bound?: boolean | null } | { connected: boolean }>>,
): Promise<boolean> {
  const data = await dataOf(load())
  return !('connected' in data ? data.connected : data.bound)
}

/** Call after a service was bound, unbound or synced, so that every view reads it again. */
export const invalidateBinding = (service: BoundService) =>
  Promise.all([invalidate(DEVICES, service), invalidate(DEVICES, HEALTH)])

/** Reads all bindings again: the runner may have bound something on a vendor's page or in another browser. */
export const invalidateBindings = () => invalidate(DEVICES)
