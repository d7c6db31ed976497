/** Repeats on a hill are run by feel, because paces for the flat don't apply. The city 新加坡 isn't a hill. */
export const mentionsHill = (text: string | null | undefined): boolean => /(?<!新加)坡/.test(text ?? '')
