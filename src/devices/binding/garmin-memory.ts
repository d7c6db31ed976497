import { readStored, writeStored } from '@/lib/storage'

/** Whether Garmin was bound when this browser last knew, for when the service can't be reached */
const KEY = 'garmin_device_bound'

export const isGarminDeviceBound = () => readStored(KEY) === 'true'
export const setGarminDeviceBound = (bound: boolean) => void writeStored(KEY, String(bound))
