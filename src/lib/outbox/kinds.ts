import type { ApiEnvelope } from '../requests/envelope'
import type { ErrorTexts } from '../requests/errors'

/**
 * How one kind of entry is sent. Its room defines it, and the shell lists it, so that it is sent whatever is on the
 * screen.
 */
export interface OutboxDelivery<Payload, Answer = unknown> {
  /** `at` is when the entry was last given to the outbox. */
  send: (payload: Payload, at: number) => Promise<ApiEnvelope<Answer>>
  /**
   * For what would be stored twice if it were sent again: after an attempt without an answer, looks whether `wanted`
   * has arrived already. If it returns null, `wanted` is sent.
   */
  findSent?: (sent: Payload, wanted: Payload) => Promise<ApiEnvelope<Answer> | null>
  /** Updates whatever shows it, and may tell the runner. */
  onArrived: (answer: Answer, payload: Payload) => unknown
  /** Says what was refused, whatever is on the screen: 力量记录没存上 */
  failed: string
  /** Where a refused entry waits for the runner. Entries with the same `id` share one toast. */
  placeOf?: (payload: Payload) => { id: string; open: () => void }
  texts?: ErrorTexts
  /** The runner couldn't correct anything in it, so a refusal is reported and removes the entry. */
  endsRefused?: boolean
}

export interface OutboxKind<Payload = unknown> {
  name: string
  load: () => Promise<OutboxDelivery<Payload>>
}

export const defineOutboxKind = <Payload, Answer>(
  name: string,
  load: () => Promise<OutboxDelivery<Payload, Answer>>,
): OutboxKind<Payload> => ({ name, load: load as OutboxKind<Payload>['load'] })
