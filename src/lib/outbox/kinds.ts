import type { ApiEnvelope } from '../requests/envelope'
import type { ErrorTexts } from '../requests/errors'

/** How one kind of thing is sent. A room defines it beside its forms; the shell lists it, so that it goes at any time. */
export interface Delivery<Payload, Answer = unknown> {
  /** `at` is when the runner last pressed. */
  send: (payload: Payload, at: number) => Promise<ApiEnvelope<Answer>>
  /**
   * Where sending once more would store it twice: looks, after a try that was never answered, whether what is wanted is
   * there. Null when it isn't, and then it is sent.
   */
  findSent?: (sent: Payload, wanted: Payload) => Promise<ApiEnvelope<Answer> | null>
  /** Has read again whatever shows it, and tells the runner if nothing on the screen does. */
  onArrived: (answer: Answer, payload: Payload) => unknown
  /** Says what was refused, whatever is on the screen: 力量记录没存上 */
  failed: string
  /** Where it then waits for the runner: one notice speaks for all that does. */
  placeOf?: (payload: Payload) => { id: string; open: () => void }
  texts?: ErrorTexts
  /** Nothing in it could be corrected: a refusal is told, and ends it. */
  endsRefused?: boolean
}

export interface OutboxKind<Payload = unknown> {
  name: string
  load: () => Promise<Delivery<Payload>>
}

export const defineOutboxKind = <Payload, Answer>(
  name: string,
  load: () => Promise<Delivery<Payload, Answer>>,
): OutboxKind<Payload> => ({ name, load: load as OutboxKind<Payload>['load'] })
