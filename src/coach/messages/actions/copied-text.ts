import { chartKeyOf } from '../../cards/chart/placed'

/** What the coach marked to do or to stop; followed by "(" it is a link. */
const INTENT = /\[(?:做|停)[：:]([^[\]\n]+)\](?!\()/g
const REFERENCE = /(!?)\[[^[\]]*\]\(([^)\s]{1,500})(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

/** A picture without an address, a link to a bare word */
const leadsNowhere = (target: string, isPicture: boolean) =>
  isPicture ? !/^["']?(?:data:|https?:|\/)/i.test(target) : /^[a-z][\w-]*$/i.test(target)

/** An answer outside the conversation: without the coach's own signs, and without the charts that stay behind */
export const textToCopy = (text: string): string =>
  text
    .replace(INTENT, (_, words: string) => words.trim())
    .replace(REFERENCE, (reference, picture: string, target: string) =>
      chartKeyOf(target) || leadsNowhere(target, picture === '!') ? '' : reference,
    )
    .replace(/\n{3,}/g, '\n\n')
    .trim()
