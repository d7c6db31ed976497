/*
 * Defines the dialog panels for security and API keys with their open functions; the components
 * are imported dynamically, so they load on demand.
 */
import { defineDialogPanel } from '@/lib/panels'

export const securityPanel = defineDialogPanel(
  'security',
  () => import('./security/SecuritySettingsPanel.vue'),
  { visits: 'security_settings' },
)
export const openSecurity = () => securityPanel.open()

export const apiKeysPanel = defineDialogPanel('api-keys', () => import('./keys/PublicApiSettingsPanel.vue'), {
  visits: 'public_api_settings',
})
export const openApiKeys = () => apiKeysPanel.open()
