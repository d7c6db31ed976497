import { definePanel } from '@/lib/panels'
import type { PlanSessionRef } from '@/training/plan/session-ref'

/** Any screen opens a session of a plan by its place, or one of the calendar that comes from a plan. */
export type PlanSessionRequest =
  | PlanSessionRef
  | {
      trainSetId: number
      /** The way to its detail in the calendar, which also opens when no plan knows it */
      openDetail?: () => void
    }

export const planSessionPanel = definePanel<PlanSessionRequest>(
  'plan-session',
  () => import('./PlanSessionDesk.vue'),
)
export const openPlanSession = (request: PlanSessionRequest) => planSessionPanel.open(request)
