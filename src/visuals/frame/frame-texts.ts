import { SIGNATURE_TONE_COLORS } from './format'
import { recordsIn, textIn } from './record'

/** What stands around a picture; the coach wrote it, so any of it may be missing or something else. */

/** What is chosen in a drawing, and a second line about it */
export interface Reading {
  title: string
  text: string
}

/** In one breath, for who hears it */
export const spoken = ({ title, text }: Reading): string => `${title}，${text}`

const MOST_STICKERS = 3
const TILTS = [-4, 3, -2]

export function frameTextsOf(data: Readonly<Record<string, unknown>>) {
  return {
    headline: textIn(data.headline),
    context: textIn(data.context),
    badge: textIn(data.badge),
    meaning: textIn(data.meaning),
    method: textIn(data.method),
    stickers: recordsIn(data.stickers)
      .slice(0, MOST_STICKERS)
      .map(({ text, tone }, place) => ({
        text: textIn(text),
        color: `var(${SIGNATURE_TONE_COLORS[textIn(tone)] ?? SIGNATURE_TONE_COLORS.info})`,
        tilt: `${TILTS[place]}deg`,
        after: `${(0.6 + 0.15 * place).toFixed(2)}s`,
      })),
  }
}
