import type { TrainSet } from '@/lib/api/records'
import { definePanel } from '@/lib/panels'
import type { StrengthLogDraft } from './draft'

export interface LogRequest {
  /** The planned session that is carried out; without one the log begins empty */
  plan?: TrainSet
  /** Written down already, by the coach for instance, and still to be looked through */
  draft?: StrengthLogDraft
}

export const strengthLogPanel = definePanel<LogRequest>('strength-log', () => import('./StrengthLogDesk.vue'))

/** Any room has a finished strength session written down; the frame shows the form. */
export const logStrength = (plan?: TrainSet) => strengthLogPanel.open({ plan })
export const lookThroughStrength = (draft: StrengthLogDraft) => strengthLogPanel.open({ draft })
