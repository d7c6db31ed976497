/** Scales, and the round values that get a line */

/** A part of an axis, in its own unit, for example days or kilometres */
export interface Span {
  from: number
  to: number
}

/** A label on an axis */
export interface Tick {
  at: number
  text: string
  /** Emphasised, for example because it marks the present */
  isEmphasised?: boolean
  /** Marks the beginning of the day, week or month that it names */
  isStart?: boolean
}

/** The vertical axis of a lane. If less is better, as with paces, `low` is the greater number. */
export interface Scale {
  low: number
  high: number
  /** Values with a thin line; a plain number is its own label. */
  ticks: readonly (number | Tick)[]
}

/** Maps `from`–`to` to `start`–`end`. If `from` equals `to`, the result is the middle. */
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
    // Without rounding, 3 × 0.1 would be 0.30000000000000004.
    Number(((first + place) * step).toPrecision(12)),
  )

/** The multiples of the smallest step that is at least `apart`, or else of the largest step */
export function ticksWithin(
  { min, max }: { min: number; max: number },
  steps: readonly number[],
  apart: number,
): number[] {
  const step = steps.find((step) => step >= apart) ?? steps.at(-1)!
  return multiples(step, Math.ceil(min / step - A_HAIR), Math.floor(max / step + A_HAIR))
}

/** Extends the range to round values, with at most `most` + 1 steps */
export function roundScale(lowest: number, highest: number, steps = DECIMAL_STEPS, most = 4) {
  const step = steps.find((step) => step * most >= highest - lowest) ?? steps.at(-1)!
  const first = Math.floor(lowest / step + A_HAIR)
  const ticks = multiples(step, first, Math.max(first + 1, Math.ceil(highest / step - A_HAIR)))
  return { low: ticks[0]!, high: ticks.at(-1)!, ticks }
}
