import { shallowRef, type Component } from 'vue'
import { defineDialogPanel } from '@/lib/panels'

export const settingsPanel = defineDialogPanel(
  'settings',
  () => import('./sheet/PersonalSettingsPanel.vue'),
  { visits: 'personal_settings' },
)

/** Opens the settings of the runner, not those of a team or a plan. */
export const openSettings = () => settingsPanel.open()

/** Settings of the Android app itself, provided by `src/shell`; null outside that app */
export const androidAppSettings = shallowRef<Component | null>(null)
