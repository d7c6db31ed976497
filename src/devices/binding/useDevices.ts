import { computed } from 'vue'
import { useHealthSync } from '../binding-reads'
import type { Device } from './device'
import { healthSyncStatusText } from './health-sync'
import { PARTNERS } from './partners'
import { useAppleHealth } from './useAppleHealth'
import { useCoros } from './useCoros'
import { useGarmin } from './useGarmin'
import { useHuawei } from './useHuawei'
import { usePartner } from './usePartner'

/** The services that the device dialog lists */
export function useDevices() {
  const huawei = useHuawei()
  const groups = [useGarmin(), useCoros(), huawei.devices, ...PARTNERS.map(usePartner), useAppleHealth()]
  const { data: sources } = useHealthSync()

  /** Says how current a service's daily health values are; of Garmin's two regions only the bound one has this text. */
  function healthTextOf({ key, provider, isBound }: Device): string {
    const source = sources.value?.find((entry) => entry.provider === provider)
    const isOtherRegion = key.startsWith('garmin') && !isBound
    return source && !isOtherRegion ? healthSyncStatusText(source) : ''
  }
  return {
    devices: computed(() => groups.flatMap((group) => group.value).filter(({ isListed }) => isListed)),
    healthTextOf,
    huawei,
  }
}
