import { computed } from 'vue'
import { setDisplayPreference, useDisplayPreferences } from './preferences'

/** Runners see growth in a page that was built with `VITE_GROWTH=on`; any other asks for nothing of it. */
export const GROWTH_OFFLINE = import.meta.env.VITE_GROWTH !== 'on'

/** Whoever doesn't care for it may hide it; what was earned stays. */
export function useGrowthVisibility() {
  const { preferences } = useDisplayPreferences()
  return {
    growthHidden: computed(() => GROWTH_OFFLINE || preferences.value.growthHidden === true),
    setGrowthHidden: (hidden: boolean) => setDisplayPreference('growthHidden', hidden),
  }
}
