import { computed } from 'vue'
import { setDisplayPreference, useDisplayPreferences } from './preferences'

/** Growth is only shown in a build with `VITE_GROWTH=on`; any other build doesn't request it either. */
export const GROWTH_OFFLINE = import.meta.env.VITE_GROWTH !== 'on'

/** Runners can hide growth; what they have earned stays. */
export function useGrowthVisibility() {
  const { preferences } = useDisplayPreferences()
  return {
    growthHidden: computed(() => GROWTH_OFFLINE || preferences.value.growthHidden === true),
    setGrowthHidden: (hidden: boolean) => setDisplayPreference('growthHidden', hidden),
  }
}
