import type { Said } from './said'

/** What the next message answers, as the composer shows it */
export interface Quote {
  title: string
  text: string
  closeLabel: string
}

/** As the composer shows it, as the service takes it, and as its row has it until it arrived */
export interface Answer extends Required<Pick<Said, 'fields' | 'shown'>> {
  quote: Quote
}

/** The same words, as an answer to something */
export const inAnswer = (said: Said, to: Answer | null): Said =>
  to ? { ...said, fields: { ...said.fields, ...to.fields }, shown: { ...said.shown, ...to.shown } } : said
