import { defineOutboxKind } from '@/lib/outbox'
import { definePanel } from '@/lib/panels'

/** Any room can open the dialog with the bound watches, or the one that imports runs. */

/** The choices in the guide to importing earlier runs */
export type HistoryBrand = 'garmin' | 'coros' | 'huawei' | 'other'

export interface DevicesRequest {
  what: 'devices' | 'import'
  brand?: HistoryBrand
  /** Also opens the guide to exporting runs from `brand`. */
  showsGuide?: boolean
}

export const devicesPanel = definePanel<DevicesRequest>('devices', () => import('./DevicesDesk.vue'))

export const openDevices = () => devicesPanel.open({ what: 'devices' })
export const openImport = (request: Omit<DevicesRequest, 'what'> = {}) =>
  devicesPanel.open({ what: 'import', ...request })

/** After the runner has pressed upload, files are sent once there is a network, whether their list is open or not. */
export const activityImports = defineOutboxKind(
  'activity-import',
  async () => (await import('./import/delivery')).default,
)
