/** Replaces full-width characters, as input methods type them, by plain ones, and `。` by a point. */
export const toHalfWidth = (text: string) =>
  text
    .replaceAll(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replaceAll('。', '.')
    .replaceAll('\u3000', ' ')

/**
 * A typed number, full-width digits included; NaN if it isn't one. Some keypads have a comma as the decimal point: 4,2
 * becomes 4.2. But 1,200 is NaN, because it may mean 1.2 or 1200.
 */
export const parseTypedNumber = (text: string) =>
  text.trim() ? Number(toHalfWidth(text).replace(/,(?=\d\d?\s*$)/, '.')) : NaN

/**
 * Removes matching signs from both ends. A pattern for the end alone (`/-+$/`) would start again at each sign, which
 * takes seconds in a long text from outside.
 */
export function trimMatching(signs: RegExp, text: string): string {
  let [from, to] = [0, text.length]
  while (from < to && signs.test(text[from]!)) from += 1
  while (from < to && signs.test(text[to - 1]!)) to -= 1
  return text.slice(from, to)
}
