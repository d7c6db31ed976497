import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'

export interface DraftSessionRequest {
  /** Null if the draft has no date for the session */
  date: DateKey | null
  session: AiPlanSession
  isApplied: boolean
}

export const draftSessionPanel = definePanel<DraftSessionRequest>(
  'draft-session',
  () => import('./SessionDesk.vue'),
)
export const openDraftSession = draftSessionPanel.open
