import type { TrainSet } from '@/lib/api/records'
import { defineOutboxKind, type OutboxEntry } from '@/lib/outbox'
import { definePanel } from '@/lib/panels'
import type { StrengthLogDraft } from './draft'

export interface StrengthLogRequest {
  /** The planned session that was done */
  plan?: TrainSet
  /** A draft that is already filled in, for example by the coach, and that the runner should check */
  draft?: StrengthLogDraft
  /** A log that still waits in the outbox; the form takes it out, so that the runner can correct it. */
  unsent?: OutboxEntry<StrengthLogDraft>
}

export const strengthLogPanel = definePanel<StrengthLogRequest>(
  'strength-log',
  () => import('./StrengthLogDesk.vue'),
)

/** Any room can open the form for a strength log; the shell shows it. */
export const logStrength = (plan?: TrainSet) => strengthLogPanel.open({ plan })
export const openStrengthDraft = (draft: StrengthLogDraft) => strengthLogPanel.open({ draft })
export const editUnsentLog = (unsent: OutboxEntry<StrengthLogDraft>) => strengthLogPanel.open({ unsent })

/** A finished log is sent once there is a network, whether its form is open or not. */
export const strengthLogOutbox = defineOutboxKind(
  'strength-log',
  async () => (await import('./delivery')).default,
)
