import { positiveNumberOrNull } from '@/lib/checks'

/**
 * Running ability by Daniels and Gilbert: the oxygen that a run's speed costs, divided by the share of the maximum that
 * can be sustained for as long as the run took.
 */

/** `speed` is in metres per minute. */
export const oxygenCost = (speed: number): number => -4.6 + 0.182258 * speed + 0.000104 * speed ** 2

export const sustainableShare = (minutes: number): number =>
  0.8 + 0.1894393 * Math.exp(-0.012778 * minutes) + 0.2989558 * Math.exp(-0.1932605 * minutes)

/** Null without a distance or a time; never below 0 */
export function vdotFromEffort(
  metres: number | null | undefined,
  seconds: number | null | undefined,
): number | null {
  const [distance, time] = [positiveNumberOrNull(metres), positiveNumberOrNull(seconds)]
  if (!distance || !time) return null
  const minutes = time / 60
  const vdot = oxygenCost(distance / minutes) / sustainableShare(minutes)
  return Number.isFinite(vdot) ? Math.max(0, vdot) : null
}
