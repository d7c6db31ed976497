/** What a thumb or an input method typed, in the plain digits and signs that it means. */
export const toHalfWidth = (text: string) =>
  text
    .replaceAll(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replaceAll('。', '.')
    .replaceAll('\u3000', ' ')

/**
 * A number as typed, full-width digits included; NaN when it is none. Some keypads have a comma for the point: 4,2 is
 * one, while nobody knows what 1,200 is.
 */
export const parseTypedNumber = (text: string) =>
  text.trim() ? Number(toHalfWidth(text).replace(/,(?=\d\d?\s*$)/, '.')) : NaN

/**
 * The text without such signs at its ends. A pattern that looks for them before the end begins anew at each sign of
 * every run, which takes seconds in a long text from outside.
 */
export function withoutOuter(signs: RegExp, text: string): string {
  let [from, to] = [0, text.length]
  while (from < to && signs.test(text[from]!)) from += 1
  while (from < to && signs.test(text[to - 1]!)) to -= 1
  return text.slice(from, to)
}
