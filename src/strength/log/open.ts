import type { TrainSet } from '@/lib/api/records'
import { defineOutboxKind, type OutboxEntry } from '@/lib/outbox'
import { definePanel } from '@/lib/panels'
import type { StrengthLogDraft } from './draft'

export interface LogRequest {
  /** The planned session that is carried out; without one the log begins empty */
  plan?: TrainSet
  /** Written down already, by the coach for instance, and still to be looked through */
  draft?: StrengthLogDraft
  /** Taken back from the outbox */
  unsent?: OutboxEntry<StrengthLogDraft>
}

export const strengthLogPanel = definePanel<LogRequest>('strength-log', () => import('./StrengthLogDesk.vue'))

/** Any room has a finished strength session written down; the frame shows the form. */
export const logStrength = (plan?: TrainSet) => strengthLogPanel.open({ plan })
export const lookThroughStrength = (draft: StrengthLogDraft) => strengthLogPanel.open({ draft })
export const correctUnsent = (unsent: OutboxEntry<StrengthLogDraft>) => strengthLogPanel.open({ unsent })

/** A finished session goes when there is a network, whether its form is open or not. */
export const strengthLogs = defineOutboxKind('strength-log', async () => (await import('./delivery')).default)
