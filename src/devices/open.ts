import { defineOutboxKind } from '@/lib/outbox'
import { definePanel } from '@/lib/panels'

/** Any room opens the dialog of the bound watches, or the one that takes run files; the frame shows it. */

/** Whose older runs come in by file */
export type HistoryBrand = 'garmin' | 'coros' | 'huawei' | 'other'

export interface DevicesRequest {
  what: 'devices' | 'import'
  brand?: HistoryBrand
  /** The guide to that brand's export stands open from the start. */
  showsGuide?: boolean
}

export const devicesPanel = definePanel<DevicesRequest>('devices', () => import('./DevicesDesk.vue'))

export const openDevices = () => devicesPanel.open({ what: 'devices' })
export const openImport = (request: Omit<DevicesRequest, 'what'> = {}) =>
  devicesPanel.open({ what: 'import', ...request })

/** Picked files go when there is a network, whether their list is open or not. */
export const activityImports = defineOutboxKind(
  'activity-import',
  async () => (await import('./import/delivery')).default,
)
