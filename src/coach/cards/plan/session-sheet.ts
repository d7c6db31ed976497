import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'

interface DraftSessionRequest {
  /** Null where the draft names none */
  date: DateKey | null
  session: AiPlanSession
}

export const draftSessionPanel = definePanel<DraftSessionRequest>(
  'draft-session',
  () => import('./SessionDesk.vue'),
)
/** All there is to know of a session before it stands in the calendar */
export const openDraftSession = draftSessionPanel.open
