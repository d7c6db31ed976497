/** The ends of a chart's vertical axis. A few outliers must not flatten the line, and the runner may set the ends. */

export interface Bounds {
  min: number
  max: number
}

export interface AxisRange {
  /** Without distant outliers */
  auto: Bounds
  /** With all values */
  full: Bounds
}

/** How a series wants its axis */
export interface AxisRules {
  /** The smallest margin above and below the values; `floorAtZero` may cut the lower one. */
  minPadding: number
  floorAtZero: boolean
  /** If both ends are automatic, they are multiples of this. */
  grid: number
  /** How far one step moves an end that the runner sets */
  step: number
}

/** The ends that the runner has set; null for an automatic one */
export interface ManualBounds {
  lower: number | null
  upper: number | null
}

// ---- Automatic ends ----

const LONGEST_GAP_SECONDS = 10
const OUTLIERS = 0.01
const BUCKETS = 512

/**
 * Weighs samples by the seconds to their nearest neighbour, at most ten, so that a burst of dense samples doesn't
 * outweigh a long stretch. Missing values have no weight.
 */
export function timeSpacingWeights(values: Float64Array, seconds: Float64Array): Float64Array {
  const weights = new Float64Array(values.length)
  let last = -1
  let before = Infinity
  const weigh = (after: number) => {
    const gap = Math.min(before, after)
    if (last >= 0) weights[last] = gap === Infinity ? 1 : Math.min(gap, LONGEST_GAP_SECONDS)
  }
  for (let place = 0; place < values.length; place += 1) {
    if (Number.isNaN(values[place]!)) continue
    const gap = last < 0 ? Infinity : Math.abs(seconds[place]! - seconds[last]!)
    weigh(gap)
    before = gap
    last = place
  }
  weigh(Infinity)
  return weights.some((weight) => weight > 0)
    ? weights
    : weights.map((_, place) => (Number.isNaN(values[place]!) ? 0 : 1))
}

/** Infinity and −Infinity if there are no values */
export function boundsOf(values: ArrayLike<number>): Bounds {
  let min = Infinity
  let max = -Infinity
  for (let place = 0; place < values.length; place += 1) {
    if (values[place]! < min) min = values[place]!
    if (values[place]! > max) max = values[place]!
  }
  return { min, max }
}

/**
 * The value below which about `share` of the total weight lies. Sorting all samples of a long run would be slow, so
 * this sorts only the values close to the result.
 */
export function weightedQuantile(
  values: Float64Array,
  weights: Float64Array,
  share: number,
  { min, max } = boundsOf(values),
): number {
  if (!(max > min)) return max === min ? min : 0
  const scale = BUCKETS / (max - min)
  const sums = new Float64Array(BUCKETS + 1)
  let rest = 0
  for (let place = 0; place < values.length; place += 1) {
    const weight = weights[place]!
    if (!weight) continue
    sums[Math.floor((values[place]! - min) * scale)]! += weight
    rest += weight * share
  }
  let bucket = 0
  const last = Math.floor((max - min) * scale)
  while (bucket < last && sums[bucket]! <= rest) rest -= sums[bucket++]!

  const places: number[] = []
  for (let place = 0; place < values.length; place += 1) {
    if (Math.floor((values[place]! - min) * scale) === bucket) places.push(place)
  }
  places.sort((a, b) => values[a]! - values[b]!)
  return values[places.find((place) => (rest -= weights[place]!) < 0) ?? places.at(-1)!]!
}

function widened({ min, max }: Bounds, { minPadding, floorAtZero }: AxisRules): Bounds {
  const margin = Math.max((max - min) / 10, minPadding)
  return { min: floorAtZero ? Math.max(0, min - margin) : min - margin, max: max + margin }
}

/** Null if there is nothing to show. Values in `include` never count as outliers. */
export function autoAxisRange(
  values: Float64Array,
  seconds: Float64Array,
  rules: AxisRules,
  include: readonly number[] = [],
): AxisRange | null {
  const included = boundsOf(include)
  const recorded = boundsOf(values)
  const full = { min: Math.min(recorded.min, included.min), max: Math.max(recorded.max, included.max) }
  if (full.min > full.max) return null
  if (recorded.min > recorded.max) return { auto: widened(full, rules), full: widened(full, rules) }

  const weights = timeSpacingWeights(values, seconds)
  const cutAt = (share: number) => weightedQuantile(values, weights, share, recorded)
  const low = Math.min(cutAt(OUTLIERS), included.min)
  const high = Math.max(cutAt(1 - OUTLIERS - 1e-9), included.max)
  const tolerance = Math.max((high - low) / 4, rules.minPadding)
  const auto = {
    min: full.min >= low - tolerance ? full.min : low,
    max: full.max <= high + tolerance ? full.max : high,
  }
  return { auto: widened(auto, rules), full: widened(full, rules) }
}

// ---- Ends set by the runner ----

const WITHOUT_VALUES = { min: 0, max: 1 }
export const AUTOMATIC_BOUNDS: ManualBounds = { lower: null, upper: null }

export function axisBounds(
  range: AxisRange | null,
  { floorAtZero, grid }: AxisRules,
  { lower, upper }: ManualBounds = AUTOMATIC_BOUNDS,
): Bounds {
  const { min, max } = range?.auto ?? WITHOUT_VALUES
  const top = max > min ? max : min + 1
  if (lower !== null && upper === null) return { min: lower, max: Math.max(top, lower + 1) }
  if (upper !== null && lower === null) {
    const below = floorAtZero ? Math.max(0, upper - 1) : upper - 1
    return { min: Math.min(min, below), max: upper }
  }
  const bounds = {
    min: lower ?? Math.floor(min / grid) * grid,
    max: upper ?? Math.ceil(top / grid) * grid,
  }
  return bounds.min < bounds.max ? bounds : { min, max: top }
}

/** How far the runner can move the ends */
export function adjustableRange(range: AxisRange | null, { step }: AxisRules): Bounds {
  const { auto, full } = range ?? { auto: WITHOUT_VALUES, full: WITHOUT_VALUES }
  const min = Math.min(full.min, auto.min)
  return { min, max: Math.max(full.max, auto.max, min + 2 * step) }
}
