import { defineAsyncComponent, type Component } from 'vue'
import { bodyRequest } from '@/body/open'
import { devicesRequest } from '@/devices/open'
import { copiedPlan } from '@/editing/copying/plan-clipboard'
import { writing } from '@/editing/writing'
import { useAiConsent } from '@/lib/account/consent'
import { profileRequest } from '@/profile/open'
import { systemUpdatesRequest } from './renewal/open'

const { aiConsentDialogOpen } = useAiConsent()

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
  row(
    () => profileRequest.value !== null,
    () => import('@/profile/ProfileDesk.vue'),
  ),
  row(
    () => bodyRequest.value !== null,
    () => import('@/body/BodyDesk.vue'),
  ),
  row(
    () => systemUpdatesRequest.value !== null,
    () => import('./renewal/SystemUpdatesDesk.vue'),
  ),
  row(
    () => aiConsentDialogOpen.value,
    () => import('./AiConsentDialog.vue'),
  ),
]
