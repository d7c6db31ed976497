import { chartKeyOf } from '../../cards/chart/placed'
import { leadsNowhere } from '../../reply/references'

/** What the coach marked to do or to stop; followed by "(" it is a link. */
const INTENT = /\[(?:做|停)[：:]([^[\]\n]+)\](?!\()/g
const REFERENCE = /(!?)\[[^[\]]*\]\(([^)\s]{1,500})(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g

/** An answer outside the conversation: without the coach's own signs, and without the charts that stay behind */
export const textToCopy = (text: string): string =>
  text
    .replace(INTENT, (_, words: string) => words.trim())
    .replace(REFERENCE, (reference, picture: string, target: string) =>
      chartKeyOf(target) || leadsNowhere(target, picture === '!') ? '' : reference,
    )
    .replace(/\n{3,}/g, '\n\n')
    .trim()
