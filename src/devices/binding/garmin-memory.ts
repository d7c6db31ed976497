import { readStored, writeStored } from '@/lib/storage'

/** This browser's last word on the Garmin binding, for as long as the service can't be asked. */
const KEY = 'garmin_device_bound'

export const isGarminDeviceBound = () => readStored(KEY) === 'true'
export const setGarminDeviceBound = (bound: boolean) => void writeStored(KEY, String(bound))
