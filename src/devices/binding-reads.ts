import type { ApiEnvelope } from '@/lib/api/records'
import { changed, useRead } from '@/lib/api/read'
import { statusApi } from '@/lib/api/status'

/** What is bound is read once for every view. */

export type BoundService = 'garmin' | 'coros' | 'huawei' | 'suunto' | 'zepp' | 'polar' | 'apple-health'

const DEVICES = 'devices'
const HEALTH = 'health'

export const useBinding = <Binding>(
  service: BoundService,
  load: () => Promise<ApiEnvelope<Binding>>,
  every?: (binding: Binding | undefined) => number | false,
) => useRead([DEVICES, service], load, { every })

export const useHealthSync = () => useRead([DEVICES, HEALTH], statusApi.healthSync)

/** Call after a service was bound, let go or read: every view follows. */
export const bindingChanged = (service: BoundService) =>
  Promise.all([changed(DEVICES, service), changed(DEVICES, HEALTH)])

/** The runner may have bound something on a vendor's page, or in a browser beside the mini-program. */
export const bindingsChangedElsewhere = () => changed(DEVICES)
