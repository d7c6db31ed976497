import { computed } from 'vue'
import { setDisplayPreference, useDisplayPreferences } from './preferences'

/** The app only offers growth if it was built with `VITE_GROWTH=on`. */
export const GROWTH_OFFLINE = import.meta.env.VITE_GROWTH !== 'on'

/** Runners can hide growth; what they have earned stays. */
export function useGrowthVisibility() {
  const { preferences } = useDisplayPreferences()
  return {
    growthHidden: computed(() => GROWTH_OFFLINE || preferences.value.growthHidden === true),
    setGrowthHidden: (hidden: boolean) => setDisplayPreference('growthHidden', hidden),
  }
}
