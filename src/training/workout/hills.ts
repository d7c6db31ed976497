/** Repeats there are run by feel: a pace of the flat would say nothing. 新加坡 is a city. */
export const isOnHill = (text: string | null | undefined): boolean => /(?<!新加)坡/.test(text ?? '')
