import type { Bounds } from './axis-range'

/** Round values for hairlines and labels */

export const DECIMAL_STEPS = [0.1, 1, 10, 100, 1000].flatMap((unit) => [unit, 2 * unit, 5 * unit])
export const CLOCK_STEPS = [1, 5, 10, 30, 60, 120, 300, 600, 900, 1200, 1800, 3600, 7200, 14_400, 28_800]
/** Minutes per kilometre */
export const PACE_STEPS = [5, 10, 15, 30, 60, 120, 300, 600].map((seconds) => seconds / 60)

/** The multiples of the smallest step that keeps them so far apart. */
export function ticksWithin({ min, max }: Bounds, steps: readonly number[], apart: number): number[] {
  const step = steps.find((step) => step >= apart) ?? steps.at(-1)!
  const first = Math.ceil(min / step - 1e-9)
  const count = Math.floor(max / step + 1e-9) - first + 1
  return Array.from({ length: Math.max(0, count) }, (_, place) => (first + place) * step)
}
