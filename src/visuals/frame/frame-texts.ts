import { SIGNATURE_TONE_COLORS } from './format'
import { recordsIn, textIn } from './record'

/** The texts around a picture. Most come from the coach's tools, so any may be missing or of another type. */

/** Describes a drawing, or what is chosen in it. */
export interface Reading {
  title: string
  text: string
}

/** As one text, for screen readers */
export const readingText = ({ title, text }: Reading): string => `${title}，${text}`

const MAX_STICKERS = 3
const TILTS = [-4, 3, -2]

export function frameTextsOf(data: Readonly<Record<string, unknown>>) {
  return {
    headline: textIn(data.headline),
    context: textIn(data.context),
    badge: textIn(data.badge),
    meaning: textIn(data.meaning),
    method: textIn(data.method),
    stickers: recordsIn(data.stickers)
      .slice(0, MAX_STICKERS)
      .map(({ text, tone }, index) => ({
        text: textIn(text),
        color: `var(${SIGNATURE_TONE_COLORS[textIn(tone)] ?? SIGNATURE_TONE_COLORS.info})`,
        tilt: `${TILTS[index]}deg`,
        after: `${(0.6 + 0.15 * index).toFixed(2)}s`,
      })),
  }
}
