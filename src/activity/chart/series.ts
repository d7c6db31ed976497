import { DECIMAL_STEPS, PACE_STEPS } from '@/charts/plot/scale'
import { PACE_UNIT, paceClockText } from '@/training/quantities'
import type { ActivityTrack } from '@/training/track'
import { autoAxisRange, type AxisRange, type AxisRules } from '@/charts/axis-range'

/** What a watch records along the way, as the chart shows it. */

export type SeriesKey = 'heartRate' | 'cadence' | 'pace' | 'elevation'

interface SeriesKind {
  key: SeriesKey
  name: string
  /** After a value */
  unit: string
  /** A theme variable */
  color: string
  /** Smaller values lie higher, because a faster pace is a smaller number. */
  isInverted?: boolean
  rules: AxisRules
  /** Possible steps from one hairline to the next */
  steps: readonly number[]
  write: (value: number) => string
}

export interface Series extends SeriesKind {
  /** In the unit of the axis; NaN where there is no value, such as a pace while standing still */
  values: Float64Array
  average: number
  min: number
  max: number
  /** What the bounds of its axis are based on, computed when first needed */
  range: () => AxisRange | null
}

const write = (value: number) => String(Math.round(value))
const rules = { minPadding: 1, floorAtZero: true, grid: 5, step: 1 }
const plain = { steps: DECIMAL_STEPS, rules, write }

const heartRate: SeriesKind = {
  ...plain,
  key: 'heartRate',
  name: '心率',
  unit: ' bpm',
  color: '--metric-vital',
  steps: [1, 5, 10, 20, 40],
}
const steps: SeriesKind = {
  ...plain,
  key: 'cadence',
  name: '步频',
  unit: ' spm',
  color: '--metric-cadence',
}
const turns: SeriesKind = { ...steps, name: '踏频', unit: ' rpm' }
const pace: SeriesKind = {
  key: 'pace',
  name: '配速',
  unit: PACE_UNIT,
  color: '--metric-speed',
  isInverted: true,
  rules: { minPadding: 1 / 12, floorAtZero: true, grid: 0.25, step: 1 / 12 },
  steps: PACE_STEPS,
  write: (value) => paceClockText(value * 60) ?? '',
}
const speed: SeriesKind = {
  key: 'pace',
  name: '速度',
  unit: ' 公里/时',
  color: '--metric-speed',
  rules: { ...rules, grid: 0.25 },
  steps: DECIMAL_STEPS,
  write: (value) => value.toFixed(1),
}
const elevation: SeriesKind = {
  ...plain,
  key: 'elevation',
  name: '海拔',
  unit: ' 米',
  color: '--metric-terrain',
  rules: { ...rules, floorAtZero: false },
}

export const minutesPerKm = (metresPerSecond: number) => 1000 / 60 / metresPerSecond
export const kmPerHour = (metresPerSecond: number) => metresPerSecond * 3.6

function figuresOf(values: Float64Array) {
  let [known, sum, min, max] = [0, 0, Infinity, -Infinity]
  for (let index = 0; index < values.length; index += 1) {
    const value = values[index]!
    if (Number.isNaN(value)) continue
    known += 1
    sum += value
    if (value < min) min = value
    if (value > max) max = value
  }
  return { average: sum / known, min, max }
}

function seriesFrom(kind: SeriesKind, values: Float64Array, { seconds }: ActivityTrack): Series {
  let range: AxisRange | null | undefined
  return {
    ...kind,
    values,
    ...figuresOf(values),
    range: () => (range ??= autoAxisRange(values, seconds, kind.rules)),
  }
}

export function valueText({ values, write, unit }: Series, sample: number): string {
  const value = values[sample]!
  return Number.isNaN(value) ? '—' : write(value) + unit
}

/** From the activity's record; they take precedence over the averages of the samples. */
export interface Averages {
  avgSpeedKmh?: number | null
  avgHeartRate?: number | null
}

/** What was recorded, in the order of the lanes */
export function seriesOf(
  track: ActivityTrack,
  isRide: boolean,
  { avgSpeedKmh, avgHeartRate }: Averages = {},
): Series[] {
  const { has } = track
  const shown: Series[] = []
  if (has.heartRate) {
    const series = seriesFrom(heartRate, track.heartRate, track)
    shown.push({ ...series, average: avgHeartRate ?? series.average })
  }
  if (has.cadence) shown.push(seriesFrom(isRide ? turns : steps, track.cadence, track))
  if (has.pace) {
    const toAxis = isRide ? kmPerHour : minutesPerKm
    const series = seriesFrom(isRide ? speed : pace, track.speed.map(toAxis), track)
    // The average comes from the speeds: in a mean of paces, ten slow minutes would weigh too much.
    const ofWhole = avgSpeedKmh ? avgSpeedKmh / 3.6 : figuresOf(track.speed).average
    shown.push({ ...series, average: toAxis(ofWhole) })
  }
  if (has.elevation) shown.push(seriesFrom(elevation, track.elevation, track))
  return shown
}
