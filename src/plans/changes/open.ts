import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'

/** What became another session since the plan was made; the day that is asked for comes into view. */
export const planChangesPanel = definePanel<{ date?: DateKey }>(
  'plan-changes',
  () => import('./PlanChanges.vue'),
)
export const openPlanChanges = (date?: DateKey) => planChangesPanel.open({ date })
