import type { OutgoingMessage } from './outgoing'

/** What the next message answers, as the composer shows it */
export interface Quote {
  title: string
  text: string
  closeLabel: string
}

/** As the composer shows it, as the service takes it, and as its row has it until it arrived */
export interface Answer extends Required<Pick<OutgoingMessage, 'fields' | 'shown'>> {
  quote: Quote
}

/** The same words, as an answer to something */
export const inAnswer = (message: OutgoingMessage, to: Answer | null): OutgoingMessage =>
  to
    ? { ...message, fields: { ...message.fields, ...to.fields }, shown: { ...message.shown, ...to.shown } }
    : message
