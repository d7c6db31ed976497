import type { OutgoingMessage } from './outgoing'

/** The message to which the next one replies, as the composer shows it */
export interface Quote {
  title: string
  text: string
  closeLabel: string
}

/** The message that is replied to: for the composer, for the service, and for the row of the unsent reply */
export interface ReplyTarget extends Required<Pick<OutgoingMessage, 'fields' | 'shown'>> {
  quote: Quote
}

/** Turns the message into a reply, unless `to` is null. */
export const asReply = (message: OutgoingMessage, to: ReplyTarget | null): OutgoingMessage =>
  to
    ? { ...message, fields: { ...message.fields, ...to.fields }, shown: { ...message.shown, ...to.shown } }
    : message
