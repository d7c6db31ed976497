import { shallowRef, type Component } from 'vue'
import { definePanel } from '@/lib/panels'

export const settingsPanel = definePanel('settings', () => import('./sheet/SettingsDesk.vue'))

/** Opens the settings of the runner, not those of a team or a plan. */
export const openSettings = () => settingsPanel.open()

/** Settings of the Android app itself, provided by `src/shell`; null outside that app */
export const androidAppSettings = shallowRef<Component | null>(null)
