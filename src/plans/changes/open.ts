import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'

/** Lists what was changed since the plan was made, and scrolls to the requested day. */
export const planChangesPanel = definePanel<{ date?: DateKey }>(
  'plan-changes',
  () => import('./PlanChanges.vue'),
)
export const openPlanChanges = (date?: DateKey) => planChangesPanel.open({ date })
