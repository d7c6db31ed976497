import type { ApiEnvelope } from '../requests/envelope'
import type { ErrorTexts } from '../requests/errors'

/**
 * How entries of one kind are sent. A room defines its kinds, and the shell lists them all, so that they are sent
 * whatever is on the screen.
 */
export interface OutboxDelivery<Payload, Answer = unknown> {
  /** `at` is when the entry was last given to the outbox. */
  send: (payload: Payload, at: number) => Promise<ApiEnvelope<Answer>>
  /**
   * For what would be stored twice if it were sent again. After an attempt without an answer, looks whether the service
   * has stored what was `sent`. If that is also what is `wanted` now, returns the missing answer; null sends `wanted`.
   */
  findSent?: (sent: Payload, wanted: Payload) => Promise<ApiEnvelope<Answer> | null>
  /** Updates the screen, and may tell the runner. */
  onArrived: (answer: Answer, payload: Payload) => unknown
  /** The text about a refusal, which may appear on any screen: 力量记录没存上 */
  failed: string
  /**
   * Where a refused entry waits for the runner, even if it was only a firewall that refused it. While that is open, no
   * toast reports the refusal. Entries with the same `id` share one toast.
   */
  placeOf?: (payload: Payload) => { id: string; isOpen: () => boolean; open: () => void }
  texts?: ErrorTexts
  /**
   * Refused entries are removed, because the runner couldn't correct anything in them. If the service fails instead, for
   * example with a 500, they stay and are sent again.
   */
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
