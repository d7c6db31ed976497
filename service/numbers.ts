/**
 * Rounds to `decimals` places, halves upwards: -2.5 becomes -2.
 */
export const round = (value: number, decimals = 0) => Math.round(value * 10 ** decimals) / 10 ** decimals
