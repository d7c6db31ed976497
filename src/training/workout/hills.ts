/** Repeats on a hill are run by feel, because paces for the flat don't apply. 新加坡 is a city. */
export const mentionsHill = (text: string | null | undefined): boolean => /(?<!新加)坡/.test(text ?? '')
