import { computed } from 'vue'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { invalidate, useRead } from '@/lib/requests/read'
import { statusApi } from '@/lib/api/status'

/** What is bound is read once for every view. */

export type BoundService = 'garmin' | 'coros' | 'huawei' | 'suunto' | 'zepp' | 'polar' | 'apple-health'

/** What was last heard of a service: undefined while it is asked, null when it could not be. */
export type Heard<Binding> = Binding | null | undefined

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
    binding: computed<Heard<Binding>>(() => data.value ?? (error.value ? null : undefined)),
    /** What is known may be from before. */
    isUnread: computed(() => error.value !== null),
  }
}

export const useHealthSync = () => useRead([DEVICES, HEALTH], statusApi.healthSync)

/** Asks the service itself, for whoever has just let it go. */
export async function isLetGo(
  load: () => Promise<ApiEnvelope<{ bound?: boolean | null } | { connected: boolean }>>,
): Promise<boolean> {
  const { data } = unwrapEnvelope(await load())
  return !('connected' in data ? data.connected : data.bound)
}

/** Call after a service was bound, let go or read: every view follows. */
export const bindingChanged = (service: BoundService) =>
  Promise.all([invalidate(DEVICES, service), invalidate(DEVICES, HEALTH)])

/** The runner may have bound something on a vendor's page, or in a browser beside the mini-program. */
export const bindingsChangedElsewhere = () => invalidate(DEVICES)
