/** What a drawing measures, and the round values that get a line. */

/** The part of an axis that is drawn, in whatever it measures: days, kilometres, the numbers of columns */
export interface Span {
  from: number
  to: number
}

/** A word at its place on an axis */
export interface Tick {
  at: number
  text: string
  /** It means now. */
  isNow?: boolean
  /** It names what begins there. */
  isStart?: boolean
}

/** The height of a lane. Where less is better, as with paces, the low end is the greater number. */
export interface Scale {
  low: number
  high: number
  /** Where hairlines run; a number stands for itself. */
  ticks: readonly (number | Tick)[]
}

/** Where a value lies between two places; a span of a single value has it in the middle. */
export const linearScale =
  (from: number, to: number, start: number, end: number) =>
  (value: number): number =>
    start + (from === to ? 0.5 : (value - from) / (to - from)) * (end - start)

export const DECIMAL_STEPS = [0.1, 1, 10, 100, 1000].flatMap((unit) => [unit, 2 * unit, 5 * unit])
export const WHOLE_STEPS = DECIMAL_STEPS.filter((step) => step >= 1)
export const CLOCK_STEPS = [1, 5, 10, 30, 60, 120, 300, 600, 900, 1200, 1800, 3600, 7200, 14_400, 28_800]
/** Minutes per kilometre */
export const PACE_STEPS = [5, 10, 15, 30, 60, 120, 300, 600].map((seconds) => seconds / 60)

const A_HAIR = 1e-9
const multiples = (step: number, first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, place) =>
    // Three times 0.1 is 0.3.
    Number(((first + place) * step).toPrecision(12)),
  )

/** The multiples of the smallest step that keeps them so far apart. */
export function ticksWithin(
  { min, max }: { min: number; max: number },
  steps: readonly number[],
  apart: number,
): number[] {
  const step = steps.find((step) => step >= apart) ?? steps.at(-1)!
  return multiples(step, Math.ceil(min / step - A_HAIR), Math.floor(max / step + A_HAIR))
}

/** From the round value below the lowest to the one above the highest, in a few steps */
export function roundScale(lowest: number, highest: number, steps = DECIMAL_STEPS, most = 4) {
  const step = steps.find((step) => step * most >= highest - lowest) ?? steps.at(-1)!
  const first = Math.floor(lowest / step + A_HAIR)
  const ticks = multiples(step, first, Math.max(first + 1, Math.ceil(highest / step - A_HAIR)))
  return { low: ticks[0]!, high: ticks.at(-1)!, ticks }
}
