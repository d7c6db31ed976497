import { shallowRef, type Component } from 'vue'
import { definePanel } from '@/lib/panels'

export const settingsPanel = definePanel('settings', () => import('./sheet/SettingsDesk.vue'))

/** Whatever belongs to the runner and not to a team or a plan */
export const openSettings = () => settingsPanel.open()

/** What the shell has to say of the app itself; only Android's app has it. */
export const appSettings = shallowRef<Component | null>(null)
