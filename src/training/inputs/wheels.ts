/*
 * Defines the columns of numbers a runner can pick from, and converts between them and plain
 * seconds, metres or pace ranges. The wheels are built once, at load, and shared, so they must not
 * be changed in place. A value is split into one number per column, and the picked numbers are
 * joined again in the same column order. Typed paces, zones and presets use the same form of
 * range, in seconds with the smaller number as the fast end. Scroll steps are independent of all
 * this, and the caller keeps their state.
 */
import { formatClock, formatSecondsText, twoDigits } from '@/lib/durations'
import { toHalfWidth } from '@/lib/typed-text'
import { type PaceRange, type PaceBand, formatPaceSpan } from './pace-range'
import { ZONE_KEYS } from '../workout/zone-names'

/** Wheels on which numbers are picked, most of them for planned runs */

export interface WheelOption {
  value: number
  label: string
}
export interface WheelColumnSpec {
  key: string
  label?: string
  /** Ascending */
  options: readonly WheelOption[]
}
export interface WheelSpec {
  columns: readonly WheelColumnSpec[]
  /** Each is shown before the column with the same index. */
  separators?: readonly string[]
}
export interface WheelPreset {
  key: string
  title: string
  detail: string
  values: number[]
}
interface ValueLimit {
  min: number
  max: number
}
type LadderRun = readonly [from: number, to: number, step: number]

/**
 * Both bounds are included, and they can reach further than a wheel: work distances go up to
 * 99,990 m, the highest rows of `DISTANCE_PARTS_WHEEL` together (99 × 1000 + 9 × 100 + 90), while
 * the `workMeters` wheel ends at 10,000.
 */
export const WORKOUT_VALUE_LIMITS = {
  durationMinutes: { min: 1 / 60, max: 600 },
  workSeconds: { min: 1, max: 36_000 },
  distanceKm: { min: 0.01, max: 200 },
  repeats: { min: 1, max: 99 },
  workDistanceMeters: { min: 10, max: 99_990 },
  recoverySeconds: { min: 5, max: 1800 },
  recoveryMeters: { min: 10, max: 99_990 },
  intervalSegments: { min: 1, max: 6 },
  warmupMinutes: { min: 0, max: 120 },
  cooldownMinutes: { min: 0, max: 120 },
} as const satisfies Record<string, ValueLimit>

/**
 * Expands the runs in the order given, both ends included. They must ascend, and each step must be
 * positive or the loop doesn't end. `[1, 3, 1], [3, 9, 3]` gives 1, 2, 3, 6, 9: the shared 3
 * appears once because it equals the last value.
 */
export function valueLadder(runs: readonly LadderRun[]): number[] {
  const values: number[] = []
  for (const [from, to, step] of runs) {
    // Repeated addition of a fraction can overshoot `to` by a tiny amount; the margin keeps the
    // last row.
    for (let value = from; value <= to + 1e-9; value += step) {
      const rounded = Math.round(value * 100) / 100
      if (rounded !== values.at(-1)) values.push(rounded)
    }
  }
  return values
}

export const wheelOptions = (
  from: number,
  to: number,
  step = 1,
  text: (value: number) => string = String,
): WheelOption[] => valueLadder([[from, to, step]]).map((value) => ({ value, label: text(value) }))

function ladderWheel(
  key: string,
  limit: ValueLimit,
  runs: readonly LadderRun[],
  text: (value: number) => string = String,
): WheelSpec {
  // The wheels below stay inside their limits, so this drops nothing now; a tighter limit would
  // shorten the wheel.
  const values = valueLadder(runs).filter((value) => value >= limit.min && value <= limit.max)
  return { columns: [{ key, options: values.map((value) => ({ value, label: text(value) })) }] }
}

// ---- Texts of the values ----

export const formatRestDuration = (seconds: number): string => formatSecondsText(seconds) || '0 秒'

export const minSecText = formatClock

// ---- The wheels ----

const limits = WORKOUT_VALUE_LIMITS
/**
 * `bookendMinutes` is bounded by the warm-up limit alone; a different cool-down limit would not
 * change it.
 */
export const WORKOUT_WHEELS = {
  repeats: ladderWheel('repeats', limits.repeats, [[1, 99, 1]]),
  workMeters: ladderWheel('workMeters', limits.workDistanceMeters, [
    [50, 1000, 50],
    [1100, 3000, 100],
    [3500, 10_000, 500],
  ]),
  recoverySeconds: ladderWheel(
    'recoverySeconds',
    limits.recoverySeconds,
    [
      [10, 60, 5],
      [75, 300, 15],
      [330, 600, 30],
      [660, 1800, 60],
    ],
    formatRestDuration,
  ),
  recoveryMeters: ladderWheel('recoveryMeters', limits.recoveryMeters, [
    [50, 1000, 50],
    [1200, 3000, 200],
  ]),
  bookendMinutes: ladderWheel(
    'bookendMinutes',
    limits.warmupMinutes,
    [
      [0, 30, 1],
      [35, 120, 5],
    ],
    (value) => (value === 0 ? '不要' : String(value)),
  ),
  durationMinutes: ladderWheel('durationMinutes', limits.durationMinutes, [
    [5, 120, 1],
    [125, 300, 5],
    [310, 600, 10],
  ]),
  distanceKm: ladderWheel('distanceKm', limits.distanceKm, [
    [0.5, 30, 0.5],
    [31, 60, 1],
    [65, 200, 5],
  ]),
}

/** Minutes and seconds, as in a pace */
export const PACE_WHEEL: WheelSpec = {
  columns: [
    { key: 'minutes', label: '分', options: wheelOptions(0, 59, 1, twoDigits) },
    { key: 'seconds', label: '秒', options: wheelOptions(0, 59, 1, twoDigits) },
  ],
  separators: ['', ':'],
}
export const MINUTE_SECOND_WHEEL: WheelSpec = {
  columns: [
    { key: 'minutes', label: '分', options: wheelOptions(0, 600) },
    { key: 'seconds', label: '秒', options: wheelOptions(0, 59, 1, twoDigits) },
  ],
  separators: ['', ':'],
}
export const SHORT_MINUTE_SECOND_WHEEL: WheelSpec = {
  columns: [
    { key: 'minutes', label: '分', options: wheelOptions(0, 30) },
    { key: 'seconds', label: '秒', options: wheelOptions(0, 55, 5, twoDigits) },
  ],
  separators: ['', ':'],
}
export const DISTANCE_PARTS_WHEEL: WheelSpec = {
  columns: [
    { key: 'thousands', label: '千米', options: wheelOptions(0, 99) },
    { key: 'hundreds', label: '百米', options: wheelOptions(0, 9) },
    { key: 'tens', label: '米', options: wheelOptions(0, 90, 10, twoDigits) },
  ],
}
export const PACE_RANGE_WHEEL: WheelSpec = {
  columns: [
    { key: 'fastMin', label: '快', options: wheelOptions(2, 9) },
    { key: 'fastSec', options: wheelOptions(0, 58, 2, twoDigits) },
    { key: 'slowMin', label: '慢', options: wheelOptions(2, 9) },
    { key: 'slowSec', options: wheelOptions(0, 58, 2, twoDigits) },
  ],
  separators: ['', ':', '–', ':'],
}
export const DEFAULT_PACE_RANGE: PaceRange = { fast: 300, slow: 315 }
export const PACE_ZONES = ZONE_KEYS

/** Adds a row for a value that has none, so that opening the wheel doesn't change the value. */
export function withCurrentOption(
  column: WheelColumnSpec,
  value: number | null | undefined,
): WheelColumnSpec {
  if (value === null || value === undefined || !Number.isFinite(value)) return column
  if (column.options.some((option) => option.value === value)) return column
  const isPadded = column.options.some(({ label }) => label.length > 1 && label.startsWith('0'))
  const added = { value, label: isPadded ? twoDigits(value) : String(value) }
  // Sorts a new array, because the column may belong to a shared wheel.
  return { ...column, options: [...column.options, added].sort((a, b) => a.value - b.value) }
}

export function nearestOptionIndex({ options }: WheelColumnSpec, value: number | null | undefined): number {
  if (value === null || value === undefined || !Number.isFinite(value)) return 0
  let nearest = 0
  options.forEach((option, index) => {
    // Only a strictly nearer row replaces the last one, so the lower of two equally near rows
    // stays: 1050 between 1000 and 1100 gives 1000.
    if (Math.abs(option.value - value) < Math.abs(options[nearest]!.value - value)) nearest = index
  })
  return nearest
}

// ---- Between a value and its columns ----

export const minuteSecondValues = (seconds: number) => [Math.floor(seconds / 60), seconds % 60]
export const minuteSecondSeconds = ([minutes = 0, seconds = 0]: readonly number[]) => minutes * 60 + seconds

/**
 * The last part is everything below 100, not a digit: 1250 becomes [1, 2, 50]. 1255 leaves 55,
 * which has no row until `withCurrentOption` adds one.
 */
export const distancePartsValues = (metres: number) => [
  Math.floor(metres / 1000),
  Math.floor((metres % 1000) / 100),
  metres % 100,
]
export const distancePartsMetres = ([thousands = 0, hundreds = 0, tens = 0]: readonly number[]) =>
  thousands * 1000 + hundreds * 100 + tens

export const paceRangeValues = ({ fast, slow }: PaceRange) => [
  ...minuteSecondValues(fast),
  ...minuteSecondValues(slow),
]
const orderedRange = (one: number, other: number): PaceRange => ({
  fast: Math.min(one, other),
  slow: Math.max(one, other),
})
export const paceRangeFromValues = (values: readonly number[]) =>
  orderedRange(minuteSecondSeconds(values.slice(0, 2)), minuteSecondSeconds(values.slice(2, 4)))

/**
 * Accepts one pace or two, in either order, with an optional unit; anything else gives null. A
 * single 4:30 becomes a range with both ends at 270.
 */
export function parsePaceRangeText(text: string): PaceRange | null {
  const plain = toHalfWidth(text).replaceAll(/[–—~]/g, '-').replaceAll(/\s/g, '')
  const read = /^(\d{1,2}):([0-5]\d)(?:-(\d{1,2}):([0-5]\d))?(?:\/(?:km|公里))?$/i.exec(plain)
  if (!read) return null
  const first = Number(read[1]) * 60 + Number(read[2])
  return orderedRange(first, read[3] === undefined ? first : Number(read[3]) * 60 + Number(read[4]))
}

const isPaceBand = ({ fast, slow }: PaceRange) =>
  Number.isFinite(fast) && Number.isFinite(slow) && fast > 0 && fast <= slow

/** The zone that contains the middle of a pace range, or else the nearest one up to ten seconds away */
export function nearestZoneByPace<Row extends PaceRange>(
  rows: readonly Row[],
  pace: PaceRange | null,
): Row | null {
  if (!pace) return null
  const middle = (pace.fast + pace.slow) / 2
  let nearest: Row | null = null
  let distance = Infinity
  for (const row of rows) {
    if (!isPaceBand(row)) continue
    // 0 inside the band, otherwise the seconds to its nearer end: for 300 to 320, a middle of 328
    // is 8 away.
    const away = Math.max(0, row.fast - middle, middle - row.slow)
    if (away < distance) [nearest, distance] = [row, away]
  }
  return distance <= 10 ? nearest : null
}

// ---- The runner's own pace bands, one tap each ----

export function paceBandPresets(
  rows: readonly PaceBand[] | null | undefined,
  zone = 'Z5',
  limit = 3,
): WheelPreset[] {
  const zones: readonly string[] = PACE_ZONES
  const target = zones.includes(zone) ? zones.indexOf(zone) : zones.indexOf('Z5')
  const away = (row: PaceBand) => Math.abs(zones.indexOf(row.zone) - target)
  // `filter` makes a new array, so reversing and sorting leave the caller's rows alone. The sort
  // is stable: after the reversal, the later of two equally distant rows comes first. The cut must
  // happen while the order is by distance; only then are the remaining rows put in order of pace.
  return (rows ?? [])
    .filter((row) => isPaceBand(row) && ['Z3', 'Z4', 'Z5', 'Z6'].includes(row.zone))
    .reverse()
    .sort((a, b) => away(a) - away(b))
    .slice(0, limit)
    .sort((a, b) => a.fast - b.fast)
    .map(({ key, name, fast, slow }) => {
      // Rounded before it is split, so that 299.6 becomes 5:00 rather than 4 minutes and 59.6
      // seconds; title and values then agree.
      const rounded = { fast: Math.round(fast), slow: Math.round(slow) }
      return { key, title: formatPaceSpan(rounded), detail: name, values: paceRangeValues(rounded) }
    })
}

// ---- Mouse wheels and track pads, one step at a time ----

export interface WheelSteps {
  delta: number
  time: number
  /**
   * Outlives a fresh start, so small scrolls in another direction or column have to wait as well
   */
  stepTime: number
  column: number
}
export const noWheelSteps: WheelSteps = { delta: 0, time: 0, stepTime: 0, column: -1 }

/** Turns many small scroll events into single steps; a large one, such as a mouse wheel's notch, is a step at once. */
export function wheelStepAccumulator(
  state: WheelSteps,
  column: number,
  delta: number,
  deltaMode: number,
  now: number,
): { state: WheelSteps; step: -1 | 0 | 1 } {
  if (delta === 0) return { state, step: 0 }
  // Right after a step the sum is 0, whose sign matches no movement, so the next event starts anew
  // too.
  const startsAnew =
    column !== state.column || now - state.time > 180 || Math.sign(delta) !== Math.sign(state.delta)
  const sum = (startsAnew ? 0 : state.delta) + delta
  // Mode 0 counts pixels. In the other modes, lines or pages, even a delta of 3 is a full step.
  const isSmall = deltaMode === 0 && Math.abs(delta) < 100
  // Small scrolls need a sum of 40 and 150 ms since the last step. Until both are reached the sum
  // is kept, so two scrolls of 30 can step together.
  if (isSmall && (Math.abs(sum) < 40 || now - state.stepTime < 150)) {
    return { state: { delta: sum, time: now, stepTime: state.stepTime, column }, step: 0 }
  }
  // What exceeds the threshold is dropped, so one event is never more than one step. The sum has
  // the sign of `delta`, because a turn starts anew.
  return { state: { delta: 0, time: now, stepTime: now, column }, step: sum > 0 ? 1 : -1 }
}
