import { usePreference } from '@/lib/account/preferences'

/** What the mascot can carry or wear, in the order of the picker. */
export const PET_ACCESSORIES = [
  { value: 'stopwatch', label: '秒表' },
  { value: 'baton', label: '接力棒' },
  { value: 'whistle', label: '口哨' },
  { value: 'cap', label: 'Strivon帽子' },
  { value: 'tasuki', label: '驿传绶带' },
] as const

export type PetAccessory = (typeof PET_ACCESSORIES)[number]['value']

export const normalizePetAccessory = (value: unknown): PetAccessory =>
  PET_ACCESSORIES.find((accessory) => accessory.value === value)?.value ?? 'stopwatch'

/** The runner's choice, on all devices. */
export const useCoachAccessory = () => ({ accessory: usePreference('petAccessory', normalizePetAccessory) })
