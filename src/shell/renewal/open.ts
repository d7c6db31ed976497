/*
 * Defines the system updates panel, whose component is loaded on demand, and opens it.
 */
import { definePanel } from '@/lib/panels'

export const systemUpdatesPanel = definePanel('system-updates', () => import('./SystemUpdatesDesk.vue'))
export const openSystemUpdates = () => systemUpdatesPanel.open()
