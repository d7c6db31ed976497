import { definePanel } from '@/lib/panels'

export const securityPanel = definePanel('security', () => import('./security/SecurityDesk.vue'))
export const openSecurity = () => securityPanel.open()

export const apiKeysPanel = definePanel('api-keys', () => import('./keys/ApiKeysDesk.vue'))
export const openApiKeys = () => apiKeysPanel.open()
