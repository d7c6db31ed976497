/*
 * Defines the growth panel, whose component is imported through a callback, and exports a shortcut
 * that opens it.
 */
import { definePanel } from '@/lib/panels'

export const growthPanel = definePanel('growth', () => import('./GrowthDesk.vue'))
export const openGrowth = () => growthPanel.open()
