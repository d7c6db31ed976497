import { shallowRef, type Component } from 'vue'
import { definePanel } from '@/lib/panels'

export const settingsPanel = definePanel('settings', () => import('./sheet/SettingsDesk.vue'))

/** Opens the settings of the runner, not those of a team or a plan. */
export const openSettings = () => settingsPanel.open()

/** Settings of the app itself, which the shell provides; only in the Android app */
export const androidAppSettings = shallowRef<Component | null>(null)
