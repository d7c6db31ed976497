import { computed } from 'vue'
import { usePreference } from './preferences'

/** The app only offers growth if it was built with `VITE_GROWTH=on`. */
export const GROWTH_OFFLINE = import.meta.env.VITE_GROWTH !== 'on'

/** Runners can hide growth; what they have earned stays. */
export function useGrowthVisibility() {
  const isHidden = usePreference('growthHidden', (stored) => stored === true)
  return {
    growthHidden: computed(() => GROWTH_OFFLINE || isHidden.value),
    setGrowthHidden: (hidden: boolean) => void (isHidden.value = hidden),
  }
}
