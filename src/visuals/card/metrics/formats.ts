/*
 * Decides how a metric is named, coloured and written. `metricFormat` turns the metric's key, and
 * for some formats that of its axis, into the name of a format; the functions at the end use that
 * name to look up the unit, the short text for an axis and the full text. Keys that no table knows
 * keep their own name, get the brand colour and are written as plain numbers.
 */
import { PACE_UNIT, paceText, paceWithoutUnit } from '@/training/quantities'

/** What the coach's charts measure: names, units and colours by the key of a metric. */

const LABELS: Readonly<Record<string, string>> = {
  heartRate: '心率',
  avgBpm: '平均心率',
  maxBpm: '最高心率',
  paceSecPerKm: '配速',
  avgPaceSecPerKm: '平均配速',
  enhancedSpeed: '配速',
  speedKmh: '速度',
  cadence: '步频',
  power: '功率',
  totalElevationGainMeters: '累计爬升',
  totalElevationLossMeters: '累计下降',
  avgElevationMeters: '平均海拔',
  minElevationMeters: '最低海拔',
  maxElevationMeters: '最高海拔',
  trainLoad: '训练负荷',
  distanceKm: '距离',
  durationSeconds: '时长',
  date: '日期',
  elevationMeters: '海拔',
}
/**
 * Checks own properties only, so a key such as "toString" isn't mistaken for a metric.
 */
export const isKnownMetric = (key: string) => Object.hasOwn(LABELS, key)
export const metricLabel = (key: string) => (isKnownMetric(key) ? LABELS[key]! : key)

/**
 * The first pattern that matches decides, without regard to upper or lower case.
 */
const COLORS: readonly (readonly [RegExp, string])[] = [
  [/bpm|heartrate/i, '--metric-vital'],
  [/pace|speed/i, '--metric-speed'],
  [/cadence/i, '--metric-cadence'],
  [/elevation|power/i, '--metric-terrain'],
]
/** A variable of the theme */
export const metricColorVar = (key: string) => COLORS.find(([fits]) => fits.test(key))?.[1] ?? '--brand'

interface Format {
  unit: string
  /** At an axis, without the unit */
  tick: (value: number) => string
  /** With the unit */
  text: (value: number) => string
}

const whole = (value: number) => String(Math.round(value))
/**
 * The size is tested before rounding: 9.96 is below ten and becomes "10.0", while 12.34 becomes
 * "12".
 */
const oneUntilTen = (value: number) => value.toFixed(value >= 10 ? 0 : 1)
const counted = (unit: string): Format => ({ unit, tick: whole, text: (value) => `${whole(value)} ${unit}` })

/**
 * Rounds before it splits, so 59.6 becomes "1 分 0 秒" and not "60 秒".
 */
function secondsText(value: number): string {
  const seconds = Math.round(value)
  return seconds < 60 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`
}
/**
 * Builds a format for values that `secondsOf` converts to seconds per kilometre. Zero and negative
 * values have no pace and are caught before the conversion, which would divide by zero for a speed
 * of 0.
 */
const pace = (secondsOf: (value: number) => number): Format => ({
  unit: `分秒${PACE_UNIT}`,
  tick: (value) => paceWithoutUnit(value > 0 ? secondsOf(value) : null),
  text: (value) => paceText(value > 0 ? secondsOf(value) : null) || '—',
})

/**
 * Speeds in metres per second are shown as paces: 3.7 becomes 1000 / 3.7 = 270 s, which is 4:30.
 * Speeds in kilometres per hour stay speeds.
 */
const FORMATS = {
  pace_sec_per_km: pace((seconds) => seconds),
  meters_per_second: pace((speed) => 1000 / speed),
  km_per_hour: { unit: '公里/时', tick: oneUntilTen, text: (value) => `${value.toFixed(1)} 公里/时` },
  bpm: counted('次/分'),
  km: {
    unit: '公里',
    tick: oneUntilTen,
    text: (value) => `${value.toFixed(value >= 10 ? 1 : 2)} 公里`,
  },
  seconds: { unit: '秒', tick: whole, text: secondsText },
  meters: counted('米'),
  spm: counted('步/分'),
  watts: counted('瓦'),
  number: {
    unit: '',
    tick: whole,
    text: (value) => (Number.isInteger(value) ? String(value) : value.toFixed(1)),
  },
} satisfies Record<string, Format>

export type MetricFormat = keyof typeof FORMATS

/** The first row that fits counts: by the metric's key or, if `byAxis`, by the format of its axis. */
const RULES: readonly (readonly [MetricFormat, key: RegExp, byAxis: boolean])[] = [
  ['pace_sec_per_km', /^(avgPaceSecPerKm|paceSecPerKm)$/, true],
  ['meters_per_second', /^enhancedSpeed$/, false],
  ['km_per_hour', /^speedKmh$/, true],
  ['bpm', /^(avgBpm|maxBpm|heartRate)$/, true],
  ['km', /^distanceKm$/, true],
  ['seconds', /^durationSeconds$/, true],
  ['meters', /elevation/i, true],
  ['spm', /^cadence$/, false],
  ['watts', /^power$/, false],
]
/**
 * Rows are tried from the top, so the axis format of an early row also beats the key of a later
 * one. Where `byAxis` is false, the axis is ignored: an unknown key with the axis format "spm"
 * ends up as "number".
 */
export const metricFormat = (key: string, axisFormat = ''): MetricFormat =>
  RULES.find(([format, fits, byAxis]) => fits.test(key) || (byAxis && axisFormat === format))?.[0] ?? 'number'

export const metricUnitLabel = (format: MetricFormat) => FORMATS[format].unit
export const formatAxisTick = (value: number, format: MetricFormat) => FORMATS[format].tick(value)
export const formatMetricValue = (value: number | null, format: MetricFormat) =>
  value === null ? '—' : FORMATS[format].text(value)
