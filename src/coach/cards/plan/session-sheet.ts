import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'

export interface DraftSessionRequest {
  /** Null where the draft names none */
  date: DateKey | null
  session: AiPlanSession
  isApplied: boolean
}

export const draftSessionPanel = definePanel<DraftSessionRequest>(
  'draft-session',
  () => import('./SessionDesk.vue'),
)
/** All there is to know of a session that was drafted */
export const openDraftSession = draftSessionPanel.open
