import { defineAsyncComponent, type Component } from 'vue'
import { devicesRequest } from '@/devices/open'
import { copiedPlan } from '@/editing/copying/plan-clipboard'
import { writing } from '@/editing/writing'

interface PanelRow {
  isWanted: () => boolean
  panel: Component
}

const row = (isWanted: PanelRow['isWanted'], load: () => Promise<{ default: Component }>): PanelRow => ({
  isWanted,
  panel: defineAsyncComponent(load),
})

/** What any screen can open, each once, over the view: a room opens its own by a request and adds its line here. */
export const PANELS: readonly PanelRow[] = [
  row(
    () => writing.value !== null || copiedPlan.value !== null,
    () => import('@/editing/WritingDesk.vue'),
  ),
  row(
    () => devicesRequest.value !== null,
    () => import('@/devices/DevicesDesk.vue'),
  ),
]
