/**
 * How long a runner can hold a speed: the critical speed (`cs`) for about an hour, a faster one until they have run
 * `dPrime` metres more than they would have at `cs`. Speeds are in metres per second, paces in seconds per kilometre.
 */

export interface CriticalSpeed {
  cs: number
  /** Metres */
  dPrime: number
}

const HOUR = 3600
const LONG_RACE_COST = 0.06
const SLOWEST = 0.5

export const criticalPace = (cs: number): number => 1000 / Math.max(SLOWEST, cs)

/** The factor by which long races are slower: 1 up to an hour, rising to 1.06 at three hours */
export const longRaceSlowdown = (seconds: number): number =>
  1 + LONG_RACE_COST * Math.min(1, Math.max(0, seconds - HOUR) / (2 * HOUR))

export const paceAtDuration = ({ cs, dPrime }: CriticalSpeed, seconds: number): number =>
  criticalPace(cs + dPrime / Math.max(1, seconds)) * longRaceSlowdown(seconds)

export function timeForDistance({ cs, dPrime }: CriticalSpeed, metres: number): number {
  const seconds = (metres - dPrime) / Math.max(SLOWEST, cs)
  return seconds * longRaceSlowdown(seconds)
}

const HALVINGS = 28

/** The inverse of the slowdown: for a time of `t * longRaceSlowdown(t)` this is `t`. */
export function effortSecondsFor(seconds: number): number {
  if (seconds <= HOUR) return seconds
  let [low, high] = [0, seconds]
  let middle = seconds
  for (let halving = 0; halving < HALVINGS; halving += 1) {
    middle = (low + high) / 2
    if (middle * longRaceSlowdown(middle) < seconds) low = middle
    else high = middle
  }
  return middle
}
