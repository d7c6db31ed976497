import type { OutgoingMessage } from './outgoing'

/** The message to which the next one replies, as the composer shows it */
export interface Quote {
  title: string
  text: string
  closeLabel: string
}

/** What a message replies to: for the composer, for the service, and for the message's row until the service has it */
export interface ReplyTarget extends Required<Pick<OutgoingMessage, 'fields' | 'shown'>> {
  quote: Quote
}

/** Adds to a message what it replies to. */
export const asReply = (message: OutgoingMessage, to: ReplyTarget | null): OutgoingMessage =>
  to
    ? { ...message, fields: { ...message.fields, ...to.fields }, shown: { ...message.shown, ...to.shown } }
    : message
