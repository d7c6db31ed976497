import { definePanel } from '@/lib/panels'
import type { PlanSessionRef } from '@/training/plan/session-ref'

/** A session by its position in a plan, or by the calendar session that was made from it */
export type PlanSessionRequest =
  | PlanSessionRef
  | {
      trainSetId: number
      /** The same session in a plan, which is shown unless the service says that this one comes from elsewhere */
      inPlan?: PlanSessionRef
      /** Opens the session's detail in the calendar: with a button, or at once if the plan's session can't be shown. */
      openDetail?: () => void
    }

export const planSessionPanel = definePanel<PlanSessionRequest>(
  'plan-session',
  () => import('./PlanSessionDesk.vue'),
)
export const openPlanSession = (request: PlanSessionRequest) => planSessionPanel.open(request)
