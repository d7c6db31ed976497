import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** Any room opens the dialog of the bound watches, or the one that takes run files; the frame shows it. */

/** Whose older runs come in by file */
export type HistoryBrand = 'garmin' | 'coros' | 'huawei' | 'other'

export interface DevicesRequest {
  what: 'devices' | 'import'
  brand?: HistoryBrand
  /** The guide to that brand's export stands open from the start. */
  showsGuide?: boolean
}

/** A new object each time */
export const devicesRequest = shallowRef<DevicesRequest | null>(null)
onAccountChange(() => {
  devicesRequest.value = null
})

export const openDevices = () => {
  devicesRequest.value = { what: 'devices' }
}
export const openImport = (request: Omit<DevicesRequest, 'what'> = {}) => {
  devicesRequest.value = { what: 'import', ...request }
}
