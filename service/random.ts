import { daysBetween, type DateKey } from '../src/lib/time.ts'

/** Random numbers that are the same whenever the seed is the same */
export interface Random {
  /** At least 0, and below 1 */
  next(): number
  between(low: number, high: number): number
  whole(low: number, high: number): number
  pick<T>(choices: readonly T[]): T
  chance(share: number): boolean
  /** Bell-shaped around 0 with deviation 1 */
  normal(): number
}

export function seededRandom(seed: number): Random {
  let state = seed >>> 0
  const next = () => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = state
    t = Math.imul(t ^ (t >>> 15), t | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
  const random: Random = {
    next,
    between: (low, high) => low + (high - low) * next(),
    whole: (low, high) => low + Math.floor((high - low + 1) * next()),
    pick: (choices) => choices[Math.floor(choices.length * next())]!,
    chance: (share) => next() < share,
    normal: () => Math.sqrt(-2 * Math.log(1 - next())) * Math.cos(2 * Math.PI * next()),
  }
  return random
}

/** The random numbers of a runner's day */
export const randomOn = (date: DateKey, userId: number): Random =>
  seededRandom(daysBetween('2020-01-01', date) * 10_007 + userId)
