import { readStored, writeStored } from '@/lib/storage'

/** What this browser last knew of the Garmin binding; used if the service can't be reached */
const KEY = 'garmin_device_bound'

export const isGarminDeviceBound = () => readStored(KEY) === 'true'
export const setGarminDeviceBound = (bound: boolean) => void writeStored(KEY, String(bound))
